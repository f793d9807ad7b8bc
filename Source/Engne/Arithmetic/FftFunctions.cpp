/*
 * Implements the interface's memory, FFT, Hilbert and spectrum functions in plain C++. A caller
 * makes a transform object, which holds the size, the scale factors and the plan, passes it to the
 * forward and inverse functions, and drops it at the end. Real FFTs work in place on packed
 * spectra, whose first two values are the real bins 0 and size / 2; the multiplying functions must
 * treat these two apart. The Hilbert functions build on the real FFT and the packed product.
 * Aliases at the end export everything under the interface's names.
 */
#include "FftFunctions.h"
#include "Fourier.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <numbers>
#include <vector>

// The size of a transform, and the factors that its results are multiplied by.
struct Scaled {
    // `order` is the base 2 logarithm of the size, from 0 to 30, so that the size fits an int.
    Scaled(int order, int scaling)
        : size(1 << order), forwardFactor(factor(scaling, FftScalesForward)),
          inverseFactor(factor(scaling, FftScalesInverse))
    {
    }

    // Must stay declared before the factors, because `factor` reads it while they are initialized.
    const int size;
    const double forwardFactor, inverseFactor;

private:
    double factor(int scaling, FftScaling thisWay) const
    {
        // For size 1024, scaling one way gives that way 1 / 1024 and the other 1. Scaling both
        // ways gives 1 / 32 each, so the product is again 1 / 1024.
        if (scaling == thisWay)
            return 1.0 / size;
        return scaling == FftScalesBoth ? 1 / std::sqrt(static_cast<double>(size)) : 1.0;
    }
};

struct RealFft : Scaled {
    RealFft(int order, int scaling) : Scaled(order, scaling)
    {
        if (order > 0)
            transform = RealTransform::make(order);
    }

    std::unique_ptr<RealTransform> transform;    // null for a single sample, which is its own spectrum
};

struct ComplexFft : Scaled {
    ComplexFft(int order, int scaling) : Scaled(order, scaling), transform(Fourier::make(size)) {}

    std::unique_ptr<Fourier> transform;
};

struct Hilbert {
    // `transform` must stay declared before the two vectors, which take their size from it. Only
    // the inverse scales, as the product of two unscaled spectra needs the factor 1 / size just
    // once.
    Hilbert(int samples, int order)
        : samples(samples), transform(order, FftScalesInverse), response(transform.size), work(transform.size)
    {
    }

    const int samples;
    RealFft transform;
    std::vector<double> response;    // packed spectrum of the periodic Hilbert response
    // Scratch space that `makeAnalytic` overwrites, so two threads can't use one object at the
    // same time.
    std::vector<double> work;
};

namespace {

constexpr int alignment = 64;    // bytes, as the widest vectors need

void scale(ARCH_TYPE64FC* values, int count, double factor)
{
    if (factor != 1)
        for (int i = 0; i < count; ++i)
            values[i] = {values[i].re * factor, values[i].im * factor};
}
}

void* takeMemory(int bytes)
{
    constexpr int extra = alignment + sizeof(void*);
    // Keeps the sum of `bytes` and `extra` within an int, and refuses negative sizes.
    if (bytes < 0 || bytes > INT_MAX - extra)
        return nullptr;
    char* given = static_cast<char*>(std::malloc(static_cast<size_t>(bytes) + extra));
    if (!given)
        return nullptr;

    const auto past = reinterpret_cast<uintptr_t>(given) + sizeof(void*);
    // Moves up to the next multiple of 64 that leaves room for a pointer. If malloc returns
    // address 1008, `past` is 1016, its remainder is 56, and the result is 1008 + 72 - 56 = 1024.
    // The pointer then lies at 1016.
    char* memory = given + extra - past % alignment;
    std::memcpy(memory - sizeof(void*), &given, sizeof(void*));
    return memory;
}

void returnMemory(void* memory)
{
    // `memory` must come from `takeMemory` and can't be null, since the address to free is read
    // from just in front of it.
    void* given;
    std::memcpy(&given, static_cast<char*>(memory) - sizeof(void*), sizeof(void*));
    std::free(given);
}

// The functions here run in the calling thread, so the count is ignored and reported as 1.
void setThreads(int) {}
void getThreads(int* threads)
{
    *threads = 1;
}
void setDenormalMode(int) {}

void makeRealFft(RealFft** spec, int order, int scaling, int)
{
    *spec = new RealFft(order, scaling);
}
// The transforms here ignore their `work` argument, so it needs no bytes and may be null.
void realWorkBytes(const RealFft*, int* workBytes)
{
    *workBytes = 0;
}
void dropRealFft(RealFft* spec)
{
    delete spec;
}

void realForward(double* data, RealFft* spec, void*)
{
    // A single sample needs no scaling either, as each factor is 1 for size 1.
    if (spec->transform)
        spec->transform->realForward(data, spec->forwardFactor);
}

void realInverse(double* data, RealFft* spec, void*)
{
    if (spec->transform)
        spec->transform->realInverse(data, spec->inverseFactor);
}

void fullInverse(ARCH_TYPE64FC* spectrum, RealFft* spec, void* work)
{
    double* packed = &spectrum->re;
    // Packs the spectrum in place. For size 8, the real part of bin 4 replaces the imaginary part
    // of bin 0, and bins 1 to 3 already lie where the packed form has them. Bins 5 to 7 are
    // ignored. The 8 output samples overwrite the first 4 complex values.
    packed[1] = spectrum[spec->size / 2].re;
    realInverse(packed, spec, work);
}

void makeComplexFft(ComplexFft** spec, int order, int scaling, int)
{
    *spec = new ComplexFft(order, scaling);
}
void complexWorkBytes(const ComplexFft*, int* workBytes)
{
    *workBytes = 0;
}
void dropComplexFft(ComplexFft* spec)
{
    delete spec;
}

void complexForward(ARCH_TYPE64FC* data, ComplexFft* spec, void*)
{
    spec->transform->forward(&data->re);
    scale(data, spec->size, spec->forwardFactor);
}

void complexInverse(ARCH_TYPE64FC* data, ComplexFft* spec, void*)
{
    spec->transform->inverse(&data->re);
    scale(data, spec->size, spec->inverseFactor);
}

// The Hilbert transform treats the samples as one period of a signal. The size of the FFT must be a power of
// two, which this period needn't be. So `response` has a value for each positive and negative distance
// between two samples.
void makeHilbert(Hilbert** spec, int samples, int)
{
    // 1000 samples have distances from -999 to 999, which are 1999 values. Doubling gives 2000,
    // rounded up to 2048, so the order is 11.
    auto hilbert = std::make_unique<Hilbert>(samples, std::countr_zero(std::bit_ceil(2u * samples)));
    const int size = hilbert->transform.size;
    // The highest frequency below half the sample rate: 3 for both 7 and 8 samples.
    const int highest = (samples - 1) / 2;
    for (int i = 1; i < samples; ++i) {
        const double angle = std::numbers::pi * i / samples;
        // Closed form of 2 / samples times the sum of sin(2 * pi * k * i / samples) for k from 1
        // to `highest`. With 4 samples and i = 1, it is (0.707 + 0.707) / 0.707 / 4 = 0.5. The
        // divisor isn't zero, as the angle lies strictly between 0 and pi.
        const double value =
            (std::cos(angle) - std::cos((2 * highest + 1) * angle)) / std::sin(angle) / samples;
        hilbert->response[i] = value;
        // The response is odd, and negative distances wrap around to the end of the buffer.
        hilbert->response[size - i] = -value;
    }
    realForward(hilbert->response.data(), &hilbert->transform, nullptr);
    *spec = hilbert.release();
}

void makeAnalytic(ARCH_TYPE32FC* analytic, const float* samples, Hilbert* spec)
{
    double* work = spec->work.data();
    std::copy_n(samples, spec->samples, work);
    // The zeros keep the circular convolution from wrapping into the samples that are read below.
    std::fill(work + spec->samples, work + spec->work.size(), 0.0);
    realForward(work, &spec->transform, nullptr);
    multiplyInto(spec->response.data(), work, static_cast<int>(spec->work.size()));
    realInverse(work, &spec->transform, nullptr);
    // The real part is the input itself. `analytic` must not overlap `samples`, which is still
    // being read while the results are written.
    for (int i = 0; i < spec->samples; ++i)
        analytic[i] = {samples[i], static_cast<float>(work[i])};
}

void dropHilbert(Hilbert* spec)
{
    delete spec;
}

void expandSpectrum(const double* packed, ARCH_TYPE64FC* full, int count)
{
    // For count 8, packed[1] becomes bin 4, while packed[2] and packed[3] become bin 1 and, with
    // the sign of the imaginary part changed, bin 7. `count` must be even, and the buffers must
    // not overlap.
    full[0] = {packed[0], 0};
    full[count / 2] = {packed[1], 0};
    for (int bin = 1; bin < count / 2; ++bin) {
        full[bin] = {packed[2 * bin], packed[2 * bin + 1]};
        full[count - bin] = {packed[2 * bin], -packed[2 * bin + 1]};
    }
}

// The first two values of a packed spectrum are real, so they are multiplied separately. The loops still run
// over them, to keep their vectors aligned.
void multiplyInto(const double* a, double* b, int count)
{
    // Computed first, because the complex product overwrites both values. For (2, 3) and (5, 7),
    // the results must be 10 and 21, not -11 and 29.
    const double zero = a[0] * b[0], half = a[1] * b[1];
    multiplyFullInto(reinterpret_cast<const ARCH_TYPE64FC*>(a), reinterpret_cast<ARCH_TYPE64FC*>(b),
                     count / 2);
    b[0] = zero;
    b[1] = half;
}

void multiplySpectra(const double* a, const double* b, double* r, int count)
{
    // The loop below writes r[i] before it has finished reading a[i] and b[i], so it can't work in
    // place. The order of the factors doesn't matter, so either one can be the target.
    if (r == b)
        return multiplyInto(a, r, count);
    if (r == a)
        return multiplyInto(b, r, count);
    for (int i = 0; i < count; i += 2) {
        r[i] = a[i] * b[i] - a[i + 1] * b[i + 1];
        r[i + 1] = a[i] * b[i + 1] + a[i + 1] * b[i];
    }
    // Replaces the complex product that the loop stored for the two real bins.
    r[0] = a[0] * b[0];
    r[1] = a[1] * b[1];
}

void multiplyFullInto(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count)
{
    // Both parts are computed before b[i] is assigned, so `a` and `b` may be the same buffer.
    for (int i = 0; i < count; ++i)
        b[i] = {a[i].re * b[i].re - a[i].im * b[i].im, a[i].re * b[i].im + a[i].im * b[i].re};
}

void addTo(const double* source, double* sum, int count)
{
    for (int i = 0; i < count; ++i)
        sum[i] += source[i];
}

// The interface's names for the functions above. They are weak symbols: in the dispatcher's library, the
// functions of FftDispatcher.cpp replace them.
decltype(aml8u) aml8u [[gnu::weak, gnu::alias("takeMemory")]];
// The string is the symbol of a function defined above, so these functions need C linkage, and
// renaming one means changing its string too.
decltype(afr8u) afr8u [[gnu::weak, gnu::alias("returnMemory")]];
decltype(astnt) astnt [[gnu::weak, gnu::alias("setThreads")]];
decltype(agtnt) agtnt [[gnu::weak, gnu::alias("getThreads")]];
decltype(asftz) asftz [[gnu::weak, gnu::alias("setDenormalMode")]];
decltype(asdaz) asdaz [[gnu::weak, gnu::alias("setDenormalMode")]];

decltype(afir_) afir_ [[gnu::weak, gnu::alias("makeRealFft")]];
decltype(afgr_) afgr_ [[gnu::weak, gnu::alias("realWorkBytes")]];
decltype(affri) affri [[gnu::weak, gnu::alias("realForward")]];
decltype(afrri) afrri [[gnu::weak, gnu::alias("realInverse")]];
decltype(afrsi) afrsi [[gnu::weak, gnu::alias("fullInverse")]];
decltype(affr_) affr_ [[gnu::weak, gnu::alias("dropRealFft")]];

decltype(afic_) afic_ [[gnu::weak, gnu::alias("makeComplexFft")]];
decltype(afgc_) afgc_ [[gnu::weak, gnu::alias("complexWorkBytes")]];
decltype(affci) affci [[gnu::weak, gnu::alias("complexForward")]];
decltype(afrci) afrci [[gnu::weak, gnu::alias("complexInverse")]];
decltype(affc_) affc_ [[gnu::weak, gnu::alias("dropComplexFft")]];

decltype(ahir_) ahir_ [[gnu::weak, gnu::alias("makeHilbert")]];
decltype(ahxr_) ahxr_ [[gnu::weak, gnu::alias("makeAnalytic")]];
decltype(ahfr_) ahfr_ [[gnu::weak, gnu::alias("dropHilbert")]];

decltype(acpfc) acpfc [[gnu::weak, gnu::alias("expandSpectrum")]];
decltype(ampfi) ampfi [[gnu::weak, gnu::alias("multiplyInto")]];
decltype(ampf_) ampf_ [[gnu::weak, gnu::alias("multiplySpectra")]];
decltype(amfci) amfci [[gnu::weak, gnu::alias("multiplyFullInto")]];
decltype(aafi_) aafi_ [[gnu::weak, gnu::alias("addTo")]];

// There is no build to load here, so the result is the one that the dispatcher gives after a
// successful load.
[[gnu::weak]] int archbridge_test()
{
    return 1;
}
// This function and the four after it do nothing when called, and only provide their names.
[[gnu::weak]] void ecpfc() {}
[[gnu::weak]] void empf_() {}
[[gnu::weak]] void eafi_() {}
[[gnu::weak]] void empfi() {}
[[gnu::weak]] void emfci() {}
