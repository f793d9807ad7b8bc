#pragma once

#include "Activations.h"
#include "Convolution.h"

// A convolution and its activation. In the stack, a 1x1 output convolution follows the activation.
class ConvolutionLayer {
public:
    // Throws std::invalid_argument for an unknown activation.
    ConvolutionLayer(int inChannels, int outChannels, int filterWidth, int dilation,
                     std::string_view activation);

    void process(float* block, int frames);          // leaves the result in the first `outChannels` channels
    void processOutput(float* block, int frames);    // applies the 1x1 output convolution

    // Sets the weights with the name "W_conv" or "W", "b_conv" or "b", "W_out" or "b_out". Any other name
    // changes nothing. Returns false if there are too few values.
    bool setWeight(std::span<const float> values, std::string_view name);

private:
    int convChannels;    // twice the output channels if half of them are gates
    Convolution conv;
    Convolution outputConv;
    Activations::Function activation;
};
