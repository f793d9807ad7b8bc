#pragma once

#include "CoreEvfb.h"

#include <array>
#include <cmath>
#include <memory>

// A histogram of loudness values, in steps of 0.1 dB from -70 to 5. Quieter values are ignored, and louder
// values are treated as 5.
class CoreEvh8 {
public:
    // The mean of all values above a threshold, which lies 10 dB below the mean of all values.
    struct Integrated {
        float loudness = -200;
        float threshold = -200;
    };
    // The loudness range: 10 % of the values are below `low`, and 95 % below `high`. Values more than 20 dB
    // below the mean are ignored.
    struct Range {
        float low = -200;
        float high = -200;
    };

    void addpt(float loudness);    // adds a value
    Integrated calci() const;      // returns -200 until there are enough values
    Range calcr() const;           // returns -200 until there are enough values

private:
    static constexpr int bins = 751;
    static float loudnessOf(int bin) { return (bin - 700) * 0.1f; }
    // Returns the mean power of all values in `firstBin` and above. A loudness of 0 dB has a power of 1.
    double meanPower(int firstBin) const;
    int binUnderMean(int decibels) const;

    std::array<unsigned, bins> counts{};
    unsigned entries = 0;
};

// A loudness meter for one channel: K-weighted energy over 400 ms and over 3 s. A gated meter also keeps
// the integrated loudness and the loudness range since its start.
class CoreEvf8 : public CoreEvfb {
public:
    explicit CoreEvf8(bool gated) : gated(gated) {}

    void init_(float rate, int longestBlock) override;
    void prcss(const float* samples, int count) override;
    float getou() override;    // returns the short-term loudness as a gain

    float getlm() const { return momentary; }                 // returns the momentary loudness in dB
    float getli() const { return integrated.loudness; }       // returns the integrated loudness in dB
    float getlr() const { return range.low - range.high; }    // returns the loudness range in dB, negated
    float getit() const { return integrated.threshold; }      // threshold of the integrated loudness in dB

private:
    float energy(const float* samples, int count);
    void finishSubBlock();
    float loudnessOfNewest(int subBlocks) const;

    const bool gated;

    // The K-weighting: a shelf and a high-pass filter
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

// A loudness meter for one channel that uses libebur128. The mode selects the value to measure. Call only the
// getters for that value.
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
    float getou() override { return 0; }    // not used; see the getters below

    double getls();          // returns the short-term loudness in dB
    double getlm() const;    // returns the momentary loudness in dB
    double getli() const;    // returns the integrated loudness in dB
    double getlr() const;    // returns -3 minus the loudness range, in dB
    double getit() const;    // returns the threshold of the integrated loudness in dB
    double getsp() const;    // returns the sample peak, linear
    double gettp() const;    // returns the true peak, linear

private:
    struct Library;
    const Mode mode;
    std::unique_ptr<Library> library;

    // For each short-term loudness, the library adds up three seconds of samples. So `getls` calls it at most
    // a hundred times per second of sound.
    int samplesBetweenSums = 0;
    long samplesSinceSum = 0;
    double shortTermSum = -HUGE_VAL;
};
