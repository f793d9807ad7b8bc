#pragma once

#include "LegendreLowPass.h"

#include <array>
#include <vector>

// The frame of an effect: gain in, oversampling up, the effect itself, dry/wet, gain out, back down to the
// host's rate. An effect derives from it and gives processDsp. A new rate, channel count or factor reaches
// the filters with the next setOversample.
class AudioProcessor {
public:
    static constexpr int maximumChannels = LegendreLowPass::maximumChannels;    // further ones pass untouched
    static constexpr int bufferSamples = 16384;    // the longest block that processDsp sees

    AudioProcessor();
    void init();    // clears the filters and the peaks

    virtual void setOversample(int factor);
    void setRequiredBW(double hertz);    // the factor whose rate still fits into this one
    virtual void setInputGain(double decibels);
    virtual void setOutputGain(double decibels);
    virtual void setDryWet(double wetShare) { dryWet = wetShare; }
    virtual void setSampleRate(int rate) { sampleRate = rate; }
    virtual void setBlockSize(int frames) { blockSize = frames; }
    void setNumChans(int count) { channelCount = count; }

    void process(double** channels, int frames);    // in place

    // Peak meters with hold and fall, for effects that feed them. findPeak writes nothing for a silent
    // channel.
    double getInputPeak(int channel) { return read(inputPeaks[channel]); }
    double getOutputPeak(int channel) { return read(outputPeaks[channel]); }
    void findPeak(double** channels, int frames, double* peaks) const;

protected:
    struct Peak {
        double current = 0.0;
        double held = 0.0;
    };

    ~AudioProcessor() = default;
    virtual void processDsp(double** channels, int samples) = 0;    // in place, at the oversampled rate
    virtual void oversampleSetup() = 0;                             // the oversampled rate has changed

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
