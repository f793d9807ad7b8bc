#pragma once

#include "ConvolutionStack.h"

#include <string>

// The structure of a model's network, without the weights.
struct WaveNetShape {
    int inputChannels = 0;
    int outputChannels = 0;
    int residualChannels = 0;    // channels between the layers of the stack
    int filterWidth = 0;
    std::string activation;
    std::vector<int> dilations;

    // Returns whether the layers fit together and aren't too large. Throws std::invalid_argument for an
    // unknown activation.
    bool valid() const;
};

// The network of a model, for one channel of sound. An input layer expands the sound to the channels of the
// stack, and an output layer mixes the results of all layers of the stack. All weights are 0 until setWeight
// sets them.
class WaveNet {
public:
    explicit WaveNet(const WaveNetShape& shape);    // the shape must be valid

    void process(const float* input, float* output, int frames);    // `output` gets the first output channel

    // Sets weights of a layer. `layer` counts the layers of the stack from 0. Lower numbers mean the input
    // layer, and higher ones the output layer. Returns false if there are too few values.
    bool setWeight(int layer, std::span<const float> values, std::string_view name);

private:
    void processSlice(const float* input, float* output, int frames);

    int inputChannels;
    int outputChannels;
    ConvolutionLayer inputLayer;
    ConvolutionStack stack;
    ConvolutionLayer outputLayer;
    std::vector<float> layerBuffer;    // the block as it goes through the layers
    std::vector<float> skipBuffer;     // results of the stack's layers, which the output layer mixes in place
};
