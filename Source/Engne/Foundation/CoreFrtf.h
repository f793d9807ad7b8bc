#pragma once

#include "CoreButl.h"
#include "FftInterface.h"

#include <memory>

// A real Fourier transform of one size, in place, between samples and their packed spectrum (FftInterface.h).
// The inverse divides by the size, so that it restores the samples. Only one thread at a time may use it.
class CoreFrtf {
public:
    void init_(long powerOfTwo)
    {
        RealFft* made = nullptr;
        afir_(&made, CoreButl::geto2(powerOfTwo), FftScalesInverse, 2);
        spec.reset(made);
        points = powerOfTwo;
    }
    long size() const { return points; }    // 0 before init_

    void forward(double* samples) const { affri(samples, spec.get(), nullptr); }
    void inverse(double* spectrum) const { afrri(spectrum, spec.get(), nullptr); }

private:
    struct Release {
        void operator()(RealFft* made) const { affr_(made); }
    };
    std::unique_ptr<RealFft, Release> spec;
    long points = 0;
};
