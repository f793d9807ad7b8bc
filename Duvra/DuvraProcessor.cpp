#include "DuvraProcessor.h"

#include "LagrangeResampler.h"
#include "SoxrResampler.h"

#include <algorithm>
#include <cmath>

namespace {

std::unique_ptr<ResamplerBase> createResampler(int kind, double inRate, double outRate, int blockSize)
{
    switch (kind) {
    case 0:
        return std::make_unique<LagrangeResampler>(inRate, outRate, blockSize);
    case 1:
        return std::make_unique<FastR8bResampler>(inRate, outRate, blockSize);
    case 2:
        return std::make_unique<HiQR8bResampler>(inRate, outRate, blockSize);
    default:
        return std::make_unique<ResamplerBase>(inRate, outRate, blockSize);
    }
}

// Replaces NaNs and infinities by 0, as they would stay in the resamplers' filters for ever.
void silenceNonNumbers(std::span<float> samples)
{
    std::ranges::replace_if(
        samples, [](float sample) { return !std::isfinite(sample); }, 0.0f);
}

}

DuvraProcessor::DuvraProcessor(int blockSize, double hostRate, double modelRate, const WaveNet& model,
                               int kind)
    : inResampler(createResampler(kind, hostRate, modelRate, blockSize)), network(model)
{
    const int blocks = blockSize / inResampler->getInputBufferLength() + 1;
    const int modelBlockSize = blocks * inResampler->getNumOutputSamples();
    outResampler = createResampler(kind, modelRate, hostRate, modelBlockSize);
    inBuffer.resize(std::max(blockSize, modelBlockSize));
    outBuffer.resize(inBuffer.size());
}

int DuvraProcessor::process(int frames)
{
    silenceNonNumbers({inBuffer.data(), static_cast<std::size_t>(frames)});
    const int modelFrames = inResampler->process(inBuffer.data(), frames);
    network.process(inBuffer.data(), outBuffer.data(), modelFrames);
    silenceNonNumbers({outBuffer.data(), static_cast<std::size_t>(modelFrames)});
    return outResampler->process(outBuffer.data(), modelFrames);
}

int DuvraProcessor::getLatencySamples()
{
    return inResampler->getLatencySamples() + outResampler->getLatencySamples();
}
