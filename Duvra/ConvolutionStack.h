#pragma once

#include "ConvolutionLayer.h"

// The dilated layers, one for each dilation. The input of each is added to its output on the way to the next.
class ConvolutionStack {
public:
    ConvolutionStack(int residualChannels, int filterWidth, std::string_view activation,
                     std::span<const int> dilations, int blockSize);

    // Takes the block through all layers. Each leaves its result, as it is before its output convolution, in
    // the skip block: layer 0 in the first `residualChannels` channels, layer 1 in the next.
    void process(float* block, float* skip, int frames);

    std::vector<ConvolutionLayer> layers;

private:
    int residualChannels;
    std::vector<float> residualBuffer;
};
