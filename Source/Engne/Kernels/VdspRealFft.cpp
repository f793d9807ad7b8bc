// Real transforms on vDSP, which keeps even and odd samples apart and gives the spectrum doubled.
#include "FftKernels.h"
#include "Vdsp.h"

#include <memory>
#include <new>
#include <vector>

struct RealFft {
    explicit RealFft(int order, int scaling)
        : order(order), size(1 << order), forwardFactor(scalingFactor(FftScalesForward, scaling, size) / 2),
          inverseFactor(scalingFactor(FftScalesInverse, scaling, size)),
          setup(vDSP_create_fftsetupD(order, kFFTRadix2), vDSP_destroy_fftsetupD), real(size / 2),
          imaginary(size / 2), split{real.data(), imaginary.data()}
    {
        if (!setup)
            throw std::bad_alloc();
    }

    void transform(double* data, int direction, const double& factor)
    {
        auto* pairs = reinterpret_cast<DSPDoubleComplex*>(data);
        vDSP_ctozD(pairs, 2, &split, 1, size / 2);
        vDSP_fft_zripD(setup.get(), &split, 1, order, direction);
        vDSP_ztocD(&split, 1, pairs, 2, size / 2);
        vDSP_vsmulD(data, 1, &factor, data, 1, size);
    }

    const int order, size;
    const double forwardFactor, inverseFactor;

private:
    std::unique_ptr<OpaqueFFTSetupD, void (*)(FFTSetupD)> setup;
    std::vector<double> real, imaginary;
    DSPDoubleSplitComplex split;
};

void makeRealFft(RealFft** spec, int order, int scaling, int)
{
    *spec = new RealFft(order, scaling);
}
void realWorkBytes(const RealFft*, int* workBytes)
{
    *workBytes = 0;
}
void dropRealFft(RealFft* spec)
{
    delete spec;
}
int samplesOf(const RealFft* spec)
{
    return spec->size;
}

void realForward(double* data, RealFft* spec, void*)
{
    spec->transform(data, kFFTDirection_Forward, spec->forwardFactor);
}

void realInverse(double* data, RealFft* spec, void*)
{
    spec->transform(data, kFFTDirection_Inverse, spec->inverseFactor);
}

decltype(afir_) afir_ [[gnu::weak, gnu::alias("makeRealFft")]];
decltype(afgr_) afgr_ [[gnu::weak, gnu::alias("realWorkBytes")]];
decltype(affri) affri [[gnu::weak, gnu::alias("realForward")]];
decltype(afrri) afrri [[gnu::weak, gnu::alias("realInverse")]];
decltype(affr_) affr_ [[gnu::weak, gnu::alias("dropRealFft")]];
