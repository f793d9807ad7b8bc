#pragma once

#include <memory>

// Transforms in place: of a power of two of complex values, and of twice as many real samples, whose spectrum
// is packed as FftInterface.h says. An object has the areas that the values pass through, so it does one
// transform at a time.
class Fourier {
public:
    static std::unique_ptr<Fourier> make(int points);    // complex points
    virtual ~Fourier() = default;

    // Unscaled: inverse after forward gives the values times their number.
    virtual void forward(double* values) = 0;
    virtual void inverse(double* values) = 0;

    // The same for samples, and multiplied by the factor.
    virtual void realForward(double* samples, double factor) = 0;
    virtual void realInverse(double* spectrum, double factor) = 0;
};
