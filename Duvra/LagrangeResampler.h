#pragma once

#include "ResamplerBase.h"

#include <array>
#include <vector>

// A low-pass against aliases, then the polynomial of degree 4 through the last five samples, read two
// samples behind the newest.
class LagrangeResampler : public ResamplerBase {
public:
    LagrangeResampler(double inRate, double outRate, int blockSize);

    int process(float* samples, int count) override;
    int getLatencySamples() override;

private:
    struct LowPass {
        explicit LowPass(double cutoff);    // in cycles per sample
        double operator()(double input);

        double b0, b1, b2, a1, a2;
        double state1 = 0;
        double state2 = 0;
    };

    float interpolate(float position) const;

    LowPass filter;
    std::array<float, 5> history{};    // a ring
    int historyIndex = 0;              // the oldest, written next
    int phase;                         // how far the next output lies ahead, in input samples × `outputs`
    std::vector<float> outputBuffer;
};
