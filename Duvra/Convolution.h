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

private:
    // What is summed up at a time, in the registers: a few frames of a few output channels.
    static constexpr int tileFrames = 2 * Eigen::internal::packet_traits<float>::size;
    static constexpr int tileChannels = 4;
    using Tile = Eigen::Array<float, tileFrames, tileChannels>;

    Tile sum(int firstFrame, int firstChannel) const;
    float& weight(int outChannel, int term);

    int inChannels;
    int outChannels;
    int dilation;
    int span;    // how many earlier frames the taps reach

    // For each tile's channels the terms of their sum: the bias, then tap by tap from the oldest the weights
    // of each input channel.
    std::vector<Eigen::Array<float, tileChannels, 1>> weights;
    int terms;

    // The input as it came in, frames down and channels across. New frames go behind the earlier ones; when
    // the tape is full, those that the taps still reach move back to its start.
    Eigen::ArrayXXf tape;
    int position;    // where the next frame goes
};
