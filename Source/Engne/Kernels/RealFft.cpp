/*
 * Offers a Fourier as the interface's real transform. makeRealFft works out both scaling factors
 * once, and realForward and realInverse pass them on with the caller's data, which is transformed
 * in place; dropRealFft frees the spec with its Fourier.
 */
#include "FftKernels.h"
#include "Fourier.h"

struct RealFft {
    int size;
    double forwardFactor, inverseFactor;
    std::unique_ptr<Fourier> fourier;
};

void makeRealFft(RealFft** spec, int order, int scaling, int)
{
    // An order of 10 means 1024 samples, which Fourier handles as 512 complex values.
    const int size = 1 << order;
    *spec = new RealFft{size, scalingFactor(FftScalesForward, scaling, size),
                        scalingFactor(FftScalesInverse, scaling, size), Fourier::make(size / 2)};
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
    spec->fourier->realForward(data, spec->forwardFactor);
}
void realInverse(double* data, RealFft* spec, void*)
{
    spec->fourier->realInverse(data, spec->inverseFactor);
}

// Weak, so a strong definition of the same name takes precedence at link time.
decltype(afir_) afir_ [[gnu::weak, gnu::alias("makeRealFft")]];
decltype(afgr_) afgr_ [[gnu::weak, gnu::alias("realWorkBytes")]];
decltype(affri) affri [[gnu::weak, gnu::alias("realForward")]];
decltype(afrri) afrri [[gnu::weak, gnu::alias("realInverse")]];
decltype(affr_) affr_ [[gnu::weak, gnu::alias("dropRealFft")]];
