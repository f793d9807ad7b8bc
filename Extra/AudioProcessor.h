#pragma once

#include "LegendreLowPass.h"

#include <array>
#include <vector>

// Base of the effects. Applies the input gain, converts to a higher sample rate, runs the effect, mixes dry
// and wet, applies the output gain, and converts back to the host's rate. After setSampleRate, call
// setOversample, so that the effect adapts to the new rate.
class AudioProcessor {
public:
    // Channels beyond this many pass unchanged.
    static constexpr int maximumChannels = LegendreLowPass::maximumChannels;
    static constexpr int bufferSamples = 16384;    // the longest block that processDsp gets

    AudioProcessor();
    void init();    // clears the filters and the peaks

    virtual void setOversample(int factor);
    void setRequiredBW(double hertz);    // chooses the highest oversampled rate up to `hertz`
    virtual void setInputGain(double decibels);
    virtual void setOutputGain(double decibels);
    virtual void setDryWet(double wetShare) { dryWet = wetShare; }
    virtual void setSampleRate(int rate) { sampleRate = rate; }
    virtual void setBlockSize(int frames) { blockSize = frames; }
    void setNumChans(int count) { channelCount = count; }

    void process(double** channels, int frames);    // processes a block in place

    // Peak meters. They stay at 0 unless the effect sets inputPeaks and outputPeaks.
    double getInputPeak(int channel) { return read(inputPeaks[channel]); }
    double getOutputPeak(int channel) { return read(outputPeaks[channel]); }
    // Writes the highest absolute sample of each channel to `peaks`. Skips silent channels.
    void findPeak(double** channels, int frames, double* peaks) const;

protected:
    struct Peak {
        double current = 0.0;
        double held = 0.0;
    };

    ~AudioProcessor() = default;
    virtual void processDsp(double** channels, int samples) = 0;    // works in place, at the oversampled rate
    virtual void oversampleSetup() = 0;    // adapts the effect to the oversampled rate

    int channelsInUse() const;
    double oversampledRate() const { return double(sampleRate) * oversample; }

    int sampleRate = 44100;
    int oversample = 1;
    int blockSize = 512;
    int channelCount = maximumChannels;
    double peakFallSeconds = 0.6;
    double peakFallPerSample = 1.0;
    double peakFallPerRead = 0.0;
    std::array<Peak, maximumChannels> inputPeaks, outputPeaks;

private:
    using Pointers = std::array<double*, maximumChannels>;
    using Buffers = std::array<std::vector<double>, maximumChannels>;

    void processPiece(const Pointers& channels, int frames);
    void upsample(const Pointers& channels, int frames, const Pointers& wet);
    void mixDry(const Pointers& wet, int samples) const;
    void downsample(const Pointers& wet, int frames, const Pointers& channels);
    void amplify(const Pointers& channels, int samples, double gain) const;
    double read(Peak& peak) const;

    LegendreLowPass up{0.5}, down{0.5};
    double inputGain = 1.0;
    double outputGain = 1.0;
    double dryWet = 1.0;
    Buffers dryBuffers, wetBuffers;
};
