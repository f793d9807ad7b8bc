#pragma once

#include <memory>

// A transform in place between 2^order samples and their spectrum, packed as FftInterface.h says and
// multiplied by a factor: inverse after forward, both with 1, gives the samples times their number. It does
// one transform at a time.
class RealTransform {
public:
    static std::unique_ptr<RealTransform> make(int order);    // from 1 up; each library has its own
    virtual ~RealTransform() = default;

    virtual void realForward(double* samples, double factor) = 0;
    virtual void realInverse(double* spectrum, double factor) = 0;
};

// Our own transforms: of a power of two of complex values, unscaled, and of twice as many samples.
class Fourier : public RealTransform {
public:
    static std::unique_ptr<Fourier> make(int points);    // complex points

    virtual void forward(double* values) = 0;
    virtual void inverse(double* values) = 0;
};
