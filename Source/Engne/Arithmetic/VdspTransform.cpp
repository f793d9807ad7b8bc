/*
 * Implements RealTransform with vDSP. Each transform splits the caller's array into members,
 * transforms them in place, interleaves them back and scales the result, so one object can't run
 * two transforms at the same time.
 */
#include "Fourier.h"
#include "Vdsp.h"

#include <new>
#include <vector>

namespace {

// vDSP takes even and odd samples in separate arrays, and returns the spectrum times 2.
class VdspTransform final : public RealTransform {
public:
    explicit VdspTransform(int order)
        : order(order), setup(vDSP_create_fftsetupD(order, kFFTRadix2), vDSP_destroy_fftsetupD),
          real(1 << (order - 1)), imaginary(real.size()), split{real.data(), imaginary.data()}
    {
        // vDSP reports a failed setup with a null pointer, not with an exception.
        if (!setup)
            throw std::bad_alloc();
    }

    void realForward(double* samples, double factor) override
    {
        // Halving cancels the doubling by vDSP: a factor of 1 becomes 0.5.
        transform(samples, kFFTDirection_Forward, factor / 2);
    }
    void realInverse(double* spectrum, double factor) override
    {
        transform(spectrum, kFFTDirection_Inverse, factor);
    }

private:
    void transform(double* data, int direction, double factor)
    {
        auto* pairs = reinterpret_cast<DSPDoubleComplex*>(data);
        vDSP_ctozD(pairs, 2, &split, 1, real.size());
        vDSP_fft_zripD(setup.get(), &split, 1, order, direction);
        vDSP_ztocD(&split, 1, pairs, 2, real.size());
        vDSP_vsmulD(data, 1, &factor, data, 1, 2 * real.size());
    }

    const int order;
    const std::unique_ptr<OpaqueFFTSetupD, void (*)(FFTSetupD)> setup;
    // These must be declared before `split`, which keeps pointers to their elements, and must not
    // be resized.
    std::vector<double> real, imaginary;
    const DSPDoubleSplitComplex split;
};
}

std::unique_ptr<RealTransform> RealTransform::make(int order)
{
    return std::make_unique<VdspTransform>(order);
}
