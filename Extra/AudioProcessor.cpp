/*
 * Runs an effect at a multiple of the host's rate. process() cuts a block into pieces that still
 * fit the buffers when oversampled, and each piece ends up back in the caller's memory. The dry
 * copy is taken after the upsampling, so it has the same input gain and filter delay as the sound
 * that the effect gets. Changing the factor rebuilds both filters and resets the peaks.
 */
#include "AudioProcessor.h"

#include "Numerics.h"

#include <algorithm>

AudioProcessor::AudioProcessor()
{
    for (Buffers* buffers : {&dryBuffers, &wetBuffers})
        for (std::vector<double>& buffer : *buffers)
            buffer.resize(bufferSamples);
    init();
}

void AudioProcessor::init()
{
    // This is half the host's rate, in cycles per oversampled sample: 0.125 for a factor of 4.
    up = down = LegendreLowPass(0.5 / oversample);
    inputPeaks = outputPeaks = {};
}

void AudioProcessor::setOversample(int factor)
{
    // A factor above `bufferSamples` would make the pieces in process() 0 frames long, and its
    // loop would never end. The steps below depend on the new factor, so it must be set first.
    oversample = std::clamp(factor, 1, bufferSamples);
    init();
    oversampleSetup();
    peakFallPerSample = 1.0 / (oversampledRate() * peakFallSeconds);
}

void AudioProcessor::setRequiredBW(double hertz)
{
    // For 192000 Hz at a rate of 44100, the factor is 4, which gives 176400 Hz. The limit comes
    // before the cast, since converting a double beyond the range of int is undefined.
    const double factor = std::floor(hertz / sampleRate);
    setOversample(factor >= 1.0 ? static_cast<int>(std::min<double>(factor, bufferSamples)) : 1);
}

void AudioProcessor::setInputGain(double decibels)
{
    inputGain = gainOf(decibels);
}

void AudioProcessor::setOutputGain(double decibels)
{
    outputGain = gainOf(decibels);
}

int AudioProcessor::channelsInUse() const
{
    return std::clamp(channelCount, 0, maximumChannels);
}

void AudioProcessor::process(double** channels, int frames)
{
    if (channelsInUse() == 0)
        return;

    const DenormalsAreZero quiet;
    // Rounds down: with a factor of 3, a piece has 5461 frames and fills 16383 samples.
    const int longestPiece = bufferSamples / oversample;
    for (int done = 0; done < frames; done += longestPiece) {
        Pointers piece{};
        std::transform(channels, channels + channelsInUse(), piece.begin(),
                       [done](double* channel) { return channel + done; });
        processPiece(piece, std::min(longestPiece, frames - done));
    }
}

void AudioProcessor::processPiece(const Pointers& channels, int frames)
{
    const int samples = frames * oversample;
    Pointers wet;
    std::transform(wetBuffers.begin(), wetBuffers.end(), wet.begin(),
                   [](auto& buffer) { return buffer.data(); });

    amplify(channels, frames, inputGain);
    upsample(channels, frames, wet);
    for (int channel = 0; channel < channelsInUse(); ++channel)
        std::copy_n(wet[channel], samples, dryBuffers[channel].begin());

    processDsp(wet.data(), samples);

    mixDry(wet, samples);
    amplify(wet, samples, outputGain);
    downsample(wet, frames, channels);
}

// Inserts zeros after each sample. The low-pass filter then replaces them by interpolated values.
void AudioProcessor::upsample(const Pointers& channels, int frames, const Pointers& wet)
{
    for (int channel = 0; channel < channelsInUse(); ++channel) {
        std::fill_n(wet[channel], frames * oversample, 0.0);
        // The zeros lower the average level by the factor, so the samples are scaled up to make up
        // for it. With a factor of 2, the input 1, 1 becomes 2, 0, 2, 0.
        for (int i = 0; i < frames; ++i)
            wet[channel][i * oversample] = channels[channel][i] * oversample;
    }
    if (oversample > 1)
        up.process(wet.data(), channelsInUse(), frames * oversample);
}

void AudioProcessor::downsample(const Pointers& wet, int frames, const Pointers& channels)
{
    // Must come before samples are dropped, or frequencies above half the host's rate would fold
    // back into the sound.
    if (oversample > 1)
        down.process(wet.data(), channelsInUse(), frames * oversample);
    for (int channel = 0; channel < channelsInUse(); ++channel)
        for (int i = 0; i < frames; ++i)
            channels[channel][i] = wet[channel][i * oversample];
}

void AudioProcessor::mixDry(const Pointers& wet, int samples) const
{
    if (dryWet == 1.0)
        return;
    for (int channel = 0; channel < channelsInUse(); ++channel)
        for (int i = 0; i < samples; ++i)
            wet[channel][i] = wet[channel][i] * dryWet + dryBuffers[channel][i] * (1.0 - dryWet);
}

void AudioProcessor::amplify(const Pointers& channels, int samples, double gain) const
{
    if (gain == 1.0)
        return;
    for (int channel = 0; channel < channelsInUse(); ++channel)
        for (int i = 0; i < samples; ++i)
            channels[channel][i] *= gain;
}

double AudioProcessor::read(Peak& peak) const
{
    // The held peak rises at once, up to 1, but falls by one step per read. So its speed depends
    // on how often the meter is read.
    if (peak.current > peak.held)
        return peak.held = std::min(peak.current, 1.0);
    return peak.held = std::max(peak.held - peakFallPerRead, 0.0);
}

void AudioProcessor::findPeak(double** channels, int frames, double* peaks) const
{
    for (int channel = 0; channel < channelsInUse(); ++channel) {
        double loudest = 0.0;
        for (int i = 0; i < frames; ++i)
            loudest = std::max(loudest, std::abs(channels[channel][i]));
        // A silent channel keeps its old entry, so the caller must fill `peaks` beforehand.
        if (loudest > 0.0)
            peaks[channel] = loudest;
    }
}
