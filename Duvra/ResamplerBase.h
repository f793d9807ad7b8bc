#pragma once

#include <cstdint>

// Converts one channel from one sample rate to another, block by block and in place: the data must have room
// for the result. The rates' ratio is taken as a small fraction, so that blocks of `getInputBufferLength()`
// samples, or several times as many, always become the same number of samples. This kind changes nothing.
class ResamplerBase {
public:
    ResamplerBase(double inRate, double outRate, int blockSize);    // the largest block it is given
    virtual ~ResamplerBase() = default;

    virtual int process(float* samples, int count);    // returns how many samples the data holds now

    virtual int getLatencySamples();
    int getInputBufferLength() const { return inputs; }
    int getNumOutputSamples() const { return outputs; }    // what one such block becomes

    // The integers whose quotient is close to x, as a continued fraction of at most `maxTerms` terms.
    static void ratioAsFraction(double x, int& num, int& den, int maxTerms, double tolerance);

protected:
    int outputsFor(std::int64_t count) const { return static_cast<int>(count * outputs / inputs); }

    double ratio;
    int inputs;
    int outputs;
    int blockSize;
};
