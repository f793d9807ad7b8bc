#pragma once

#include "CoreEvfb.h"

#include <array>
#include <cmath>
#include <memory>

// How often each loudness occurred, in steps of 0.1 dB from -70 to 5. Quieter values are dropped, louder ones
// count as 5.
class CoreEvh8 {
public:
    // From `threshold` on, 10 dB under the mean, the values make the integrated loudness.
    struct Integrated {
        float loudness = -200;
        float threshold = -200;
    };
    // The values between 10 % and 95 % of those above a threshold 20 dB under the mean.
    struct Range {
        float low = -200;
        float high = -200;
    };

    void addpt(float loudness);
    Integrated calci() const;    // -200 until there are enough values
    Range calcr() const;

private:
    static constexpr int bins = 751;
    static float loudnessOf(int bin) { return (bin - 700) * 0.1f; }
    double meanPower(int firstBin) const;    // 1 is 0 dB
    int binUnderMean(int decibels) const;

    std::array<unsigned, bins> counts{};
    unsigned entries = 0;
};

// The house's own loudness meter: K-weighted energy over 400 ms and over 3 s. A gated one also keeps the
// integrated loudness and the range of all that it has heard.
class CoreEvf8 : public CoreEvfb {
public:
    explicit CoreEvf8(bool gated) : gated(gated) {}

    void init_(float rate, int longestBlock) override;
    void prcss(const float* samples, int count) override;
    float getou() override;

    float getlm() const { return momentary; }
    float getli() const { return integrated.loudness; }
    float getlr() const { return range.low - range.high; }
    float getit() const { return integrated.threshold; }

private:
    float energy(const float* samples, int count);
    void finishSubBlock();
    float loudnessOfNewest(int subBlocks) const;

    const bool gated;

    // The weighting: a shelf and a high-pass
    float a1 = 0, a2 = 0, b0 = 1, b1 = 0, b2 = 0, c1 = 0, c2 = 0;
    float shelf1 = 0, shelf2 = 0, highpass1 = 0, highpass2 = 0;

    // Sub-blocks of 50 ms
    int subBlockSamples = 1;
    int samplesLeft = 1;
    float subBlockEnergy = 0;
    std::array<float, 64> energies{};
    unsigned subBlocksDone = 0;

    float momentary = -200;
    float shortTerm = -200;
    CoreEvh8 momentaryHistory;
    CoreEvh8 shortTermHistory;
    CoreEvh8::Integrated integrated;
    CoreEvh8::Range range;
};

// The library's meter of one channel. What it measures depends on the mode: its getters are only valid for
// that.
class CoreEf10 : public CoreEvfb {
public:
    enum Mode {
        momentary = 1,
        shortTerm = 3,
        integrated = 5,
        loudnessRange = 11,
        samplePeak = 17,
        truePeak = 49
    };

    explicit CoreEf10(Mode mode);
    ~CoreEf10() override;

    void init_(float rate, int longestBlock) override;
    void prcss(const float* samples, int count) override;
    float getou() override { return 0; }

    double getls();
    double getlm() const;
    double getli() const;
    double getlr() const;
    double getit() const;
    double getsp() const;
    double gettp() const;

private:
    struct Library;
    const Mode mode;
    std::unique_ptr<Library> library;

    // Over three seconds the library adds up every sample again, so that is asked for ten times a second.
    int samplesBetweenSums = 0;
    long samplesSinceSum = 0;
    double shortTermSum = -HUGE_VAL;
};
