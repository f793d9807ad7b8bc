#pragma once

#include <Eigen/Core>
#include <span>
#include <string_view>
#include <vector>

// A causal convolution from `inChannels` to `outChannels` channels, with taps that are `dilation` frames
// apart. Works in place on planar blocks: the frames of channel c start at c × frames. Blocks may have any
// length, and each block continues the previous one.
class Convolution {
public:
    Convolution(int inChannels, int outChannels, int filterWidth, int dilation);

    void process(float* block, int frames);

    // Sets the kernel ("W") or the bias ("b"). A kernel's values are sorted by tap, from the oldest, then by
    // input channel, then by output channel. Any other name changes nothing. Returns false if there are too
    // few values.
    bool setWeight(std::span<const float> values, std::string_view name);

private:
    // Size of a tile: the frames and output channels that are summed up together, in CPU registers.
    static constexpr int tileFrames = 2 * Eigen::internal::packet_traits<float>::size;
    static constexpr int tileChannels = 4;
    using Tile = Eigen::Array<float, tileFrames, tileChannels>;

    Tile sum(int firstFrame, int firstChannel) const;
    float& weight(int outChannel, int term);

    int inChannels;
    int outChannels;
    int dilation;
    int span;    // number of earlier frames that the taps reach

    // The biases and weights, in groups of `tileChannels` output channels. Each group begins with the biases.
    // Its weights are sorted by tap, from the oldest, then by input channel.
    std::vector<Eigen::Array<float, tileChannels, 1>> weights;
    int terms;    // number of entries in `weights` for each group

    // The latest input, with a row for each frame and a column for each channel. New frames are appended.
    // When the tape is full, the frames that the taps still need are copied to its start.
    Eigen::ArrayXXf tape;
    int position;    // row of the next frame
};
