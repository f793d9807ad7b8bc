/*
 * Checks a network's shape and runs sound through the network in slices of at most `blockSize`
 * frames. A slice is copied to each input channel in `layerBuffer`, where the input layer works in
 * place before the stack takes over. The stack leaves its results in `skipBuffer`, where the
 * output layer mixes them. Both buffers get their size from the shape, so valid() must have
 * accepted it before the constructor runs.
 */
#include "WaveNet.h"

#include <algorithm>

namespace {

constexpr int blockSize = 128;            // frames: few enough to stay in the cache through all layers
constexpr double mostValues = 1 << 24;    // weights and buffers: a hundred times what can run in real time

int convChannels(const WaveNetShape& shape)
{
    return shape.residualChannels * (Activations::isGated(shape.activation) ? 2 : 1);
}

int skipChannels(const WaveNetShape& shape)
{
    return shape.residualChannels * static_cast<int>(shape.dilations.size());
}

}

bool WaveNetShape::valid() const
{
    if (!dilations.empty())
        Activations::getActivationFuncArray(activation);

    // Counts in double, as products of a model's numbers can exceed an int. At least one channel
    // is assumed, so that a huge number of layers still counts when there are no channels.
    const double channels = std::max(residualChannels, 1), width = filterWidth, layers = dilations.size();
    double values = channels * (layers + 1) * (3.0 * blockSize + inputChannels + outputChannels);
    for (double dilation : dilations) {
        if (dilation < 1 || width < 1)
            return false;
        values += channels * (channels * (2 * width + 1) + 2 * width * dilation);
    }
    // The order matters: convChannels and skipChannels multiply ints, which can't overflow once
    // the signs and `values` have passed. The last two conditions keep the input copies within
    // `layerBuffer` and the mixed output within `skipBuffer`.
    return inputChannels >= 0 && outputChannels >= 0 && residualChannels >= 0 && values <= mostValues &&
           inputChannels <= convChannels(*this) && outputChannels <= skipChannels(*this);
}

WaveNet::WaveNet(const WaveNetShape& shape)
    : inputChannels(shape.inputChannels), outputChannels(shape.outputChannels),
      inputLayer(inputChannels, shape.residualChannels, 1, 1, "linear"),
      stack(shape.residualChannels, shape.filterWidth, shape.activation, shape.dilations, blockSize),
      outputLayer(skipChannels(shape), outputChannels, 1, 1, "linear"),
      layerBuffer(static_cast<std::size_t>(convChannels(shape)) * blockSize),
      skipBuffer(static_cast<std::size_t>(skipChannels(shape)) * blockSize)
{
}

bool WaveNet::setWeight(int layer, std::span<const float> values, std::string_view name)
{
    if (layer < 0)
        return inputLayer.setWeight(values, name);
    if (layer < static_cast<int>(stack.layers.size()))
        return stack.layers[layer].setWeight(values, name);
    return outputLayer.setWeight(values, name);
}

void WaveNet::process(const float* input, float* output, int frames)
{
    for (int start = 0; start < frames; start += blockSize)
        processSlice(input + start, output + start, std::min(blockSize, frames - start));
}

void WaveNet::processSlice(const float* input, float* output, int frames)
{
    // Channels lie `frames` apart, not `blockSize`: in a last slice of 44 frames, channel 1 starts
    // at 44.
    for (int channel = 0; channel < inputChannels; ++channel)
        std::copy_n(input, frames, layerBuffer.begin() + channel * frames);

    inputLayer.process(layerBuffer.data(), frames);
    stack.process(layerBuffer.data(), skipBuffer.data(), frames);
    outputLayer.process(skipBuffer.data(), frames);

    if (outputChannels > 0)
        std::copy_n(skipBuffer.begin(), frames, output);
    else
        std::fill_n(output, frames, 0.0f);
}
