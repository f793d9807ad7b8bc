#pragma once

#include <memory>

// Transforms 2^order real samples to their packed spectrum (see FftInterface.h), or back, in place. The
// result is multiplied by `factor`. If `factor` is 1, a forward and then an inverse transform multiply each
// sample by the number of samples. Only one thread at a time may use a transform.
class RealTransform {
public:
    // Returns a transform for an `order` of 1 or more. Defined in RealTransform.cpp, or in VdspTransform.cpp
    // for the library that uses vDSP.
    static std::unique_ptr<RealTransform> make(int order);
    virtual ~RealTransform() = default;

    virtual void realForward(double* samples, double factor) = 0;
    virtual void realInverse(double* spectrum, double factor) = 0;
};

// Our own FFT. forward and inverse transform `points` complex values, without scaling. realForward and
// realInverse transform 2 * points real samples. `points` must be a power of two.
class Fourier : public RealTransform {
public:
    static std::unique_ptr<Fourier> make(int points);

    virtual void forward(double* values) = 0;
    virtual void inverse(double* values) = 0;
};
