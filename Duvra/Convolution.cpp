#include "Convolution.h"

#include <algorithm>

namespace {

constexpr int sliceFrames = 128;    // highest number of frames that are written to the tape at once

}

Convolution::Convolution(int ins, int outs, int taps, int dilationFrames)
    : inChannels(ins), outChannels(outs), dilation(dilationFrames), span((taps - 1) * dilation),
      terms(1 + taps * ins), position(span)
{
    weights.resize((outs + tileChannels - 1) / tileChannels * terms,
                   Eigen::Array<float, tileChannels, 1>::Zero());
    tape.setZero(2 * span + sliceFrames + tileFrames, ins);    // the last tile may read past the last frame
}

float& Convolution::weight(int outChannel, int term)
{
    return weights[outChannel / tileChannels * terms + term][outChannel % tileChannels];
}

bool Convolution::setWeight(std::span<const float> values, std::string_view name)
{
    const int firstTerm = name == "b" ? 0 : 1;
    const int lastTerm = name == "b" ? 1 : name == "W" ? terms : firstTerm;
    const int count = (lastTerm - firstTerm) * outChannels;
    if (values.size() < static_cast<std::size_t>(count))
        return false;
    for (int i = 0; i < count; ++i)
        weight(i % outChannels, firstTerm + i / outChannels) = values[i];
    return true;
}

// Inlining keeps the sum in the registers.
[[gnu::always_inline]] inline Convolution::Tile Convolution::sum(int firstFrame, int firstChannel) const
{
    const auto* term = &weights[firstChannel / tileChannels * terms];
    Tile sum = term++->transpose().replicate<tileFrames, 1>();
    for (int frame = firstFrame - span; frame <= firstFrame; frame += dilation)
        for (int channel = 0; channel < inChannels; ++channel, ++term) {
            const Eigen::Array<float, tileFrames, 1> input = tape.col(channel).segment<tileFrames>(frame);
            for (int i = 0; i < tileChannels; ++i)
                sum.col(i) += input * (*term)[i];
        }
    return sum;
}

void Convolution::process(float* block, int frames)
{
    using Planar = Eigen::Map<Eigen::ArrayXXf>;
    const Planar input(block, frames, inChannels);
    Planar output(block, frames, outChannels);

    for (int start = 0; start < frames; start += sliceFrames) {
        const int count = std::min(sliceFrames, frames - start);
        if (position + count > 2 * span + sliceFrames) {
            tape.topRows(span) = tape.middleRows(position - span, span);
            position = span;
        }
        tape.middleRows(position, count) = input.middleRows(start, count);

        for (int frame = 0; frame < count; frame += tileFrames)
            for (int channel = 0; channel < outChannels; channel += tileChannels) {
                const int rows = std::min(tileFrames, count - frame);
                const int columns = std::min(tileChannels, outChannels - channel);
                output.block(start + frame, channel, rows, columns) =
                    sum(position + frame, channel).topLeftCorner(rows, columns);
            }
        position += count;
    }
}
