#include "ConvolutionLayer.h"

ConvolutionLayer::ConvolutionLayer(int inChannels, int outChannels, int filterWidth, int dilation,
                                   std::string_view activationName)
    : convChannels(Activations::isGated(activationName) ? 2 * outChannels : outChannels),
      conv(inChannels, convChannels, filterWidth, dilation), outputConv(outChannels, outChannels, 1, 1),
      activation(Activations::getActivationFuncArray(activationName))
{
}

void ConvolutionLayer::process(float* block, int frames)
{
    conv.process(block, frames);
    activation(block, convChannels, frames);
}

void ConvolutionLayer::processOutput(float* block, int frames)
{
    outputConv.process(block, frames);
}

bool ConvolutionLayer::setWeight(std::span<const float> values, std::string_view name)
{
    if (name == "W_out" || name == "b_out")
        return outputConv.setWeight(values, name.substr(0, 1));
    if (name == "W_conv" || name == "b_conv")
        return conv.setWeight(values, name.substr(0, 1));
    return conv.setWeight(values, name);
}
