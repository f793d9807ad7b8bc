#pragma once

#include "CoreEvfb.h"

#include <array>
#include <memory>
#include <vector>

class Resampler;

// Keeps the highest level since the last `read`. If no level was added, `read` returns the same value again.
class PeakReading {
public:
    void add(float level);
    float read();

private:
    float peak = 0;
    bool startsAnew = true;
};

// Converts samples to four times the sample rate.
class Oversampler {
public:
    static constexpr int factor = 4;

    Oversampler();
    ~Oversampler();
    void init_(float rate, int longestBlock);
    // Returns four times as many samples, valid until the next call.
    const float* prcss(const float* samples, int count);

private:
    std::unique_ptr<Resampler> resampler;
    std::vector<float> output;
};

// Measures the magnitude, smoothed by two stages.
class CoreEvf1 : public CoreEvfb {
public:
    void init_(float rate, int) override { speed = 11.1f / rate; }
    void prcss(const float* samples, int count) override;
    float getou() override { return peak.read() * 2.3565f; }

private:
    float speed = 0;
    float first = 0, second = 0;
    PeakReading peak;
};

// Measures the sum of two levels that rise at different speeds and fall at the same speed.
class TwinDetector : public CoreEvfb {
public:
    struct Ballistics {
        // A louder sample raises a level by the fraction `rises / rate` of the difference. Every
        // `samplesPerFall` samples, both levels fall by the fraction `fall / rate`.
        float rises[2];
        float fall;
        float scale;        // factor of the output
        float keepAlive;    // added to the levels after each call, to avoid subnormal values
    };
    TwinDetector(const Ballistics& ballistics, int samplesPerFall)
        : ballistics(ballistics), samplesPerFall(samplesPerFall)
    {
    }

    Sizes getps() const override { return {.multiple = samplesPerFall}; }
    void init_(float rate, int longestBlock) override;
    void prcss(const float* samples, int count) override;
    float getou() override { return peak.read() * ballistics.scale; }

private:
    const Ballistics ballistics;
    const int samplesPerFall;
    std::array<float, 2> speeds{};
    std::array<float, 2> levels{};
    float decay = 1;
    PeakReading peak;
};

struct CoreEvf4 : TwinDetector {
    CoreEvf4() : TwinDetector({{450, 1300}, 5.4f, 0.5108f, 1e-10f}, 4) {}
};
struct CoreEvf5 : TwinDetector {
    CoreEvf5() : TwinDetector({{200, 860}, 4, 0.5141f, 1e-10f}, 4) {}
};
struct CoreEvf9 : TwinDetector {
    CoreEvf9() : TwinDetector({{4000, 17200}, 7, 0.502f, 1e-20f}, 1) {}
};

// A TwinDetector for oversampled samples.
class CoreEvf2 : public TwinDetector {
public:
    CoreEvf2() : TwinDetector({{1000, 4300}, 1.75f, 0.502f, 1e-20f}, Oversampler::factor) {}

    Sizes getps() const override { return {.block = 8192, .multiple = 1}; }
    void init_(float rate, int longestBlock) override;
    void prcss(const float* samples, int count) override;

private:
    Oversampler oversampler;
};

// Measures the largest magnitude of the oversampled samples.
class CoreEvf3 : public CoreEvfb {
public:
    Sizes getps() const override { return {.block = 8192, .multiple = 1}; }
    void init_(float rate, int longestBlock) override { oversampler.init_(rate, longestBlock); }
    void prcss(const float* samples, int count) override;
    float getou() override { return peak.read(); }

private:
    Oversampler oversampler;
    PeakReading peak;
};

// Measures the RMS level, smoothed by two equal stages, and scaled so that a sine gives its peak level.
class CoreEvf6 : public CoreEvfb {
public:
    void init_(float rate, int) override { speed = 9.72f / rate; }
    void prcss(const float* samples, int count) override;
    float getou() override { return peak.read(); }

private:
    float speed = 0;
    float first = 0, second = 0;
    PeakReading peak;
};

// Measures the largest magnitude, and holds it for half a second; then the reading falls by 15 dB a second.
class CoreEvf7 : public CoreEvfb {
public:
    void init_(float newRate, int) override { rate = newRate; }
    void prcss(const float* samples, int count) override;
    float getou() override { return peak; }

private:
    float rate = 1;
    float peak = 0;
    int samplesToHold = 0;
};
