#pragma once

#include <cstdint>

// Base of the resamplers, which convert one channel to another sample rate, block by block. The ratio of the
// rates is rounded to a quotient of small integers: getNumOutputSamples() / getInputBufferLength(). The base
// class itself leaves the samples as they are.
class ResamplerBase {
public:
    ResamplerBase(double inRate, double outRate, int blockSize);    // `blockSize` is the largest block
    virtual ~ResamplerBase() = default;

    // Converts `count` samples in place, so `samples` needs room for the result. Returns the result's length.
    virtual int process(float* samples, int count);

    virtual int getLatencySamples();
    int getInputBufferLength() const { return inputs; }
    int getNumOutputSamples() const { return outputs; }

    // Finds integers whose quotient is close to x, by a continued fraction with at most `maxTerms` terms
    // after the integer part.
    static void ratioAsFraction(double x, int& num, int& den, int maxTerms, double tolerance);

protected:
    int outputsFor(std::int64_t count) const { return static_cast<int>(count * outputs / inputs); }

    double ratio;    // output rate / input rate
    int inputs;      // the ratio is rounded to outputs / inputs
    int outputs;
    int blockSize;
};
