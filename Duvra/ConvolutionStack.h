#pragma once

#include "ConvolutionLayer.h"

// The layers of dilated convolutions, one for each dilation. Each layer's input is added to its output; the
// sum is the input of the next layer.
class ConvolutionStack {
public:
    ConvolutionStack(int residualChannels, int filterWidth, std::string_view activation,
                     std::span<const int> dilations, int blockSize);

    // Passes the block through all layers. Each layer also writes its result, as it is before the output
    // convolution, to the skip block: layer 0 to the first `residualChannels` channels, layer 1 to the next.
    void process(float* block, float* skip, int frames);

    std::vector<ConvolutionLayer> layers;

private:
    int residualChannels;
    std::vector<float> residualBuffer;
};
