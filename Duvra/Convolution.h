#pragma once

#include <Eigen/Core>
#include <span>
#include <string_view>
#include <vector>

// One causal convolution from `inChannels` to `outChannels`, whose taps lie `dilation` frames apart. It works
// in place on planar blocks: channel c's frames start at c × frames. A block of any length continues the
// last.
class Convolution {
public:
    Convolution(int inChannels, int outChannels, int filterWidth, int dilation);

    void process(float* block, int frames);

    // "W": the kernel, tap by tap from the oldest, each input channel by output channel. "b": the bias.
    // Any other name changes nothing. False when there are too few values.
    bool setWeight(std::span<const float> values, std::string_view name);
    void resetKernel();
    void resetFifo();

private:
    void processSlice(Eigen::Ref<Eigen::MatrixXf> input, Eigen::Ref<Eigen::MatrixXf> output);

    std::vector<Eigen::MatrixXf> kernels;    // kernel u weighs the input u × dilation frames back
    Eigen::RowVectorXf bias;
    int dilation;
    int span;    // how many earlier frames the taps reach

    // The input as it came in, frames down and channels across. New frames go behind the earlier ones; when
    // the tape is full, those that the taps still reach move back to its start.
    Eigen::MatrixXf tape;
    int position;
};
