#pragma once

#include "ResamplerBase.h"

#include <memory>
#include <soxr.h>
#include <vector>

// A resampler with the long linear-phase filters of libsoxr. As libsoxr delivers its output in bursts, the
// resampler is first filled with so much silence that every call can return count × ratio samples. The output
// begins with silence, as long as the latency.
class SoxrResampler : public ResamplerBase {
public:
    // `transitionPercent` is the width of the filter's transition band, which ends at half the lower rate, in
    // per cent of that half.
    SoxrResampler(double inRate, double outRate, int blockSize, double transitionPercent);

    int process(float* samples, int count) override;
    int getLatencySamples() override;    // returns the latency in input samples, and clears the resampler
    void clear();

private:
    void runAhead();           // feeds silence until the output can't run short
    int convert(int count);    // converts inputBuffer, and returns the number of samples in outputBuffer

    std::unique_ptr<soxr, void (*)(soxr_t)> converter;
    std::vector<double> inputBuffer;
    std::vector<double> outputBuffer;
    std::int64_t due = 0;      // fraction of an output sample still due, × `inputs`
    std::int64_t delay = 0;    // latency in output samples
};

struct HiQR8bResampler : SoxrResampler {
    HiQR8bResampler(double inRate, double outRate, int blockSize)
        : SoxrResampler(inRate, outRate, blockSize, 2)
    {
    }
};

struct FastR8bResampler : SoxrResampler {
    FastR8bResampler(double inRate, double outRate, int blockSize)
        : SoxrResampler(inRate, outRate, blockSize, 30)
    {
    }
};
