#pragma once

#include "ResamplerBase.h"

#include <memory>
#include <soxr.h>
#include <vector>

// A resampler with the long linear-phase filters of libsoxr, which returns its output in bursts. So the
// resampler first feeds libsoxr with silence as a reserve. Then every call can return `count` × `outputs` /
// `inputs` samples. The output begins with silence, as long as the latency.
class SoxrResampler : public ResamplerBase {
public:
    // The filter's transition band ends at the Nyquist frequency of the lower rate. `transitionPercent` is
    // the band's width, in per cent of that frequency.
    SoxrResampler(double inRate, double outRate, int blockSize, double transitionPercent);

    int process(float* samples, int count) override;
    int getLatencySamples() override;    // returns the latency in input samples, and clears the resampler
    void clear();

private:
    void runAhead();           // feeds silence as a reserve against gaps in the output
    int convert(int count);    // converts inputBuffer, and returns the number of samples in outputBuffer

    std::unique_ptr<soxr, void (*)(soxr_t)> converter;
    std::vector<double> inputBuffer;
    std::vector<double> outputBuffer;
    std::int64_t due = 0;      // remainder of `count` × `outputs` / `inputs`, carried to the next call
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
