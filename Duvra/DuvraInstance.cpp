#include "DuvraInstance.h"

#include "ModelText.h"

#include <algorithm>

namespace {

constexpr int mostChannels = 256;
constexpr int largestBlock = 1 << 20;
constexpr double largestRatio = 1000;    // highest ratio between the two sample rates

bool within(double value, double least, double most)
{
    return value >= least && value <= most;    // false for NaN
}

}

DuvraInstance::DuvraInstance(int resamplerKind, bool shareOneProcessor, int channelCount, int block,
                             std::string_view modelJson, double hostRate, double modelRate)
    : channels(channelCount), blockSize(block)
{
    const std::optional<WaveNet> network = readModel(modelJson);
    const double ratio = modelRate / hostRate;
    if (!network || !(hostRate > 0) || !within(ratio, 1 / largestRatio, largestRatio) ||
        !within(channels, 1, mostChannels) || !within(blockSize, 1, largestBlock / std::max(1.0, ratio)))
        return;

    const int blockLength = ResamplerBase(hostRate, modelRate, blockSize).getInputBufferLength();
    if (blockLength >= blockSize)
        return;
    for (int voice = 0; voice < (shareOneProcessor ? 1 : channels); ++voice)
        voices.push_back(
            {DuvraProcessor(blockSize + blockLength, hostRate, modelRate, *network, resamplerKind),
             MonoDeltaBuffer<float>(blockSize, blockLength), blockLength});
}

void DuvraInstance::process(double* const* audio, int frames)
{
    const int voiced = static_cast<int>(voices.size());
    for (int channel = 0; channel < voiced; ++channel)
        for (int start = 0; start < frames; start += blockSize)
            voices[channel].process(audio[channel] + start, std::min(blockSize, frames - start));

    for (int channel = voiced; channel < channels; ++channel) {
        if (voiced > 0)
            std::copy_n(audio[0], frames, audio[channel]);
        else
            std::fill_n(audio[channel], frames, 0.0);
    }
}

void DuvraInstance::Voice::process(double* samples, int frames)
{
    fifo.write(samples, frames);
    while (fifo.pending >= blockLength) {
        const int taken = settled ? fifo.pending / blockLength * blockLength : blockLength;
        fifo.feed(processor.inBuffer.data(), taken);
        const int returned = std::min(processor.process(taken), fifo.pending);
        fifo.giveBack(processor.outBuffer.data(), returned);
        settled = returned == taken;
    }
    fifo.read(samples, frames);
}

int DuvraInstance::getLatencySamples()
{
    return voices.empty() ? -1 : voices[0].processor.getLatencySamples() + voices[0].fifo.delay;
}
