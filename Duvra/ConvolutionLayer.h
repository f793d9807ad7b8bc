#pragma once

#include "Activations.h"
#include "Convolution.h"

// A convolution and its activation. In the stack a 1x1 output convolution follows them.
class ConvolutionLayer {
public:
    // Throws std::invalid_argument for an unknown activation.
    ConvolutionLayer(int inChannels, int outChannels, int filterWidth, int dilation,
                     std::string_view activation);

    void process(float* block, int frames);          // leaves the result in the first `outChannels` channels
    void processOutput(float* block, int frames);    // the 1x1 output convolution

    // "W_conv" or "W", "b_conv" or "b", "W_out", "b_out"; any other name changes nothing. False when there
    // are too few values.
    bool setWeight(std::span<const float> values, std::string_view name);

private:
    int convChannels;    // twice the output channels when one half gates the other
    Convolution conv;
    Convolution outputConv;
    Activations::Function activation;
};
