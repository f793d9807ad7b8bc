#include "Convolution.h"

#include <algorithm>

namespace {

constexpr int sliceFrames =
    128;    // small enough for the cache, and for Eigen to keep its scratch on the stack

}

Convolution::Convolution(int inChannels, int outChannels, int filterWidth, int dilationFrames)
    : kernels(filterWidth, Eigen::MatrixXf(inChannels, outChannels)), bias(outChannels),
      dilation(dilationFrames), span((filterWidth - 1) * dilationFrames),
      tape(2 * span + sliceFrames, inChannels)
{
    resetKernel();
    resetFifo();
}

void Convolution::resetKernel()
{
    for (Eigen::MatrixXf& kernel : kernels)
        kernel.setZero();
    bias.setZero();
}

void Convolution::resetFifo()
{
    tape.setZero();
    position = span;
}

bool Convolution::setWeight(std::span<const float> values, std::string_view name)
{
    if (name == "b") {
        if (values.size() < static_cast<std::size_t>(bias.size()))
            return false;
        std::copy_n(values.begin(), bias.size(), bias.begin());
    }
    if (name == "W") {
        const auto kernelSize = static_cast<std::size_t>(tape.cols() * bias.size());
        if (values.size() < kernels.size() * kernelSize)
            return false;
        for (auto kernel = kernels.rbegin(); kernel != kernels.rend(); ++kernel) {
            using RowByRow = Eigen::Matrix<float, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;
            *kernel = Eigen::Map<const RowByRow>(values.data(), tape.cols(), bias.size());
            values = values.subspan(kernelSize);
        }
    }
    return true;
}

void Convolution::process(float* block, int frames)
{
    Eigen::Map<Eigen::MatrixXf> input(block, frames, tape.cols());
    Eigen::Map<Eigen::MatrixXf> output(block, frames, bias.size());
    for (int start = 0; start < frames; start += sliceFrames) {
        const int count = std::min(sliceFrames, frames - start);
        processSlice(input.middleRows(start, count), output.middleRows(start, count));
    }
}

void Convolution::processSlice(Eigen::Ref<Eigen::MatrixXf> input, Eigen::Ref<Eigen::MatrixXf> output)
{
    const Eigen::Index count = input.rows();
    if (position + count > tape.rows()) {
        tape.topRows(span) = tape.middleRows(position - span, span);
        position = span;
    }
    tape.middleRows(position, count) = input;

    output.rowwise() = bias;
    for (int tap = 0; const Eigen::MatrixXf& kernel : kernels)
        output.noalias() += tape.middleRows(position - dilation * tap++, count) * kernel;
    position += count;
}
