#pragma once

#include "ResamplerBase.h"

#include <memory>
#include <soxr.h>
#include <vector>

// The long linear-phase filters of libsoxr, which works in bursts. Here it runs so far ahead that it always
// has what a block is due: count × ratio samples come back from every call, at first its latency in silence.
class KitResampler : public ResamplerBase {
public:
    // The transition band is the part below the lower rate's half that the filter needs to close.
    KitResampler(double inRate, double outRate, int blockSize, double transitionPercent);

    int process(float* samples, int count) override;
    int getLatencySamples() override;    // forgets what it has heard
    void clear();

private:
    void runAhead();           // until no burst can be late
    int convert(int count);    // from the input to the output buffer

    std::unique_ptr<soxr, void (*)(soxr_t)> converter;
    std::vector<double> inputBuffer;
    std::vector<double> outputBuffer;
    std::int64_t due = 0;      // output samples × `inputs` that are not delivered yet
    std::int64_t delay = 0;    // how many output samples were silence because the converter had none
};

struct HiQR8bResampler : KitResampler {
    HiQR8bResampler(double inRate, double outRate, int blockSize)
        : KitResampler(inRate, outRate, blockSize, 2)
    {
    }
};

struct FastR8bResampler : KitResampler {
    FastR8bResampler(double inRate, double outRate, int blockSize)
        : KitResampler(inRate, outRate, blockSize, 30)
    {
    }
};
