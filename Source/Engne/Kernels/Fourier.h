#pragma once

#include <memory>

// Transforms 2^order real samples to their packed spectrum (see FftInterface.h), or back, in place. The
// result is multiplied by `factor`: forward and then inverse, both with factor 1, multiply the samples by
// their number. Only one thread at a time may use a transform.
class RealTransform {
public:
    // Returns a transform for an `order` of 1 or more. Defined in RealTransform.cpp, or in VdspTransform.cpp
    // for the library that uses vDSP.
    static std::unique_ptr<RealTransform> make(int order);
    virtual ~RealTransform() = default;

    virtual void realForward(double* samples, double factor) = 0;
    virtual void realInverse(double* spectrum, double factor) = 0;
};

// Our own transforms. forward and inverse take a power of two of complex values, and don't scale the result;
// realForward and realInverse take twice as many samples.
class Fourier : public RealTransform {
public:
    static std::unique_ptr<Fourier> make(int points);    // points: number of complex values

    virtual void forward(double* values) = 0;
    virtual void inverse(double* values) = 0;
};
