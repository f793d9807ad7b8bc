#pragma once

#include "ResamplerBase.h"

#include <array>
#include <vector>

// A resampler that first applies a low-pass filter against aliases. Then it interpolates with the polynomial
// of degree 4 through the last five samples.
class LagrangeResampler : public ResamplerBase {
public:
    LagrangeResampler(double inRate, double outRate, int blockSize);

    int process(float* samples, int count) override;
    int getLatencySamples() override;    // returns the latency in output samples

private:
    struct LowPass {
        explicit LowPass(double cutoff);    // `cutoff` is in cycles per sample
        double operator()(double input);

        double b0, b1, b2, a1, a2;
        double state1 = 0;
        double state2 = 0;
    };

    float interpolate(float position) const;

    LowPass filter;
    std::array<float, 5> history{};    // the last samples, as a ring
    int historyIndex = 0;              // index of the oldest sample, which the next one replaces
    int phase;                         // time from middle sample to next output, in 1/`outputs` samples
    std::vector<float> outputBuffer;
};
