#include "ConvolutionStack.h"

#include <algorithm>
#include <functional>

ConvolutionStack::ConvolutionStack(int channels, int filterWidth, std::string_view activation,
                                   std::span<const int> dilations, int blockSize)
    : residualChannels(channels), residualBuffer(static_cast<std::size_t>(channels) * blockSize)
{
    for (int dilation : dilations)
        layers.emplace_back(channels, channels, filterWidth, dilation, activation);
}

void ConvolutionStack::process(float* block, float* skip, int frames)
{
    const std::ptrdiff_t size = static_cast<std::ptrdiff_t>(residualChannels) * frames;
    for (ConvolutionLayer& layer : layers) {
        std::copy_n(block, size, residualBuffer.begin());

        layer.process(block, frames);
        skip = std::copy_n(block, size, skip);

        layer.processOutput(block, frames);
        std::transform(block, block + size, residualBuffer.begin(), block, std::plus());
    }
}
