#pragma once

#include "ConvolutionStack.h"

#include <string>

// What a model says of its network, before the weights.
struct WaveNetShape {
    int inputChannels = 0;
    int outputChannels = 0;
    int residualChannels = 0;    // between the layers of the stack
    int filterWidth = 0;
    std::string activation;
    std::vector<int> dilations;

    // Whether the layers fit together and into memory. Throws std::invalid_argument for an unknown
    // activation.
    bool valid() const;
};

// The model: an input layer widens the sound to the channels of the stack, and an output layer mixes what all
// layers of the stack have left. The weights are zero until they are set.
class WaveNet {
public:
    explicit WaveNet(const WaveNetShape& shape);    // the shape is valid

    void process(const float* input, float* output, int frames);    // the first output channel

    // Below 0 the input layer, from 0 the stack's, and past them the output layer.
    bool setWeight(int layer, std::span<const float> values, std::string_view name);

private:
    void processSlice(const float* input, float* output, int frames);

    int inputChannels;
    int outputChannels;
    ConvolutionLayer inputLayer;
    ConvolutionStack stack;
    ConvolutionLayer outputLayer;
    std::vector<float> layerBuffer;    // the block as it goes through the layers
    std::vector<float> skipBuffer;     // what each layer of the stack has left, then the output
};
