/*
 * Serves the interface's real transforms with FFTW, and its spectrum arithmetic with plain loops.
 * A RealFft owns a sample array, a spectrum array and two plans tied to them: afir_ builds it,
 * affri and afrri copy the caller's data in, execute a plan and write the scaled result back, and
 * affr_ frees it. Two threads in one spec would overwrite each other's arrays.
 */
#include "FftKernels.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

#include <fftw3.h>

namespace {

constexpr int alignment =
    64;    // what the widest kernels want: every build gives it, so blocks can change hands

struct FftwFree {
    void operator()(void* memory) const { fftw_free(memory); }
    void operator()(fftw_plan plan) const { fftw_destroy_plan(plan); }
};
using Plan = std::unique_ptr<fftw_plan_s, FftwFree>;
using Area = std::unique_ptr<double[], FftwFree>;

Plan madePlan(fftw_plan plan)
{
    // Throwing here lets the constructor of RealFft release the arrays and plans it already has.
    if (!plan)
        throw std::bad_alloc();
    return Plan(plan);
}

Area area(size_t doubles)
{
    if (auto* memory = fftw_alloc_real(doubles))
        return Area(memory);
    throw std::bad_alloc();
}

fftw_complex* complexes(double* values)
{
    return reinterpret_cast<fftw_complex*>(values);
}

// Other copies of this code, and the host, may plan at the same time: the library's own lock covers them all.
void sharePlanner()
{
    // A static's initialiser runs once, even when threads race to it. The comma supplies a value,
    // since the call returns none.
    static const bool shared = (fftw_make_planner_thread_safe(), true);
    static_cast<void>(shared);
}

// The factor that a direction multiplies by, and the scaling that asks for 1/N in that direction.
double factor(int scaling, FftScaling direction, int size)
{
    if (scaling == direction)
        return 1.0 / size;
    // For 1024 points, FftScalesBoth gives 1/32 each way. A scaling of 3 is no combination of 1
    // and 2: it matches no case and gives 1.
    return scaling == FftScalesBoth ? 1 / std::sqrt(double(size)) : 1.0;
}
}

struct RealFft {
    // Members are initialised in the order of their declaration below. The plans take the arrays'
    // addresses, so the arrays must stay declared before them.
    RealFft(int order, int scaling)
        : size(1 << order), forwardFactor(factor(scaling, FftScalesForward, size)),
          inverseFactor(factor(scaling, FftScalesInverse, size)), samples(area(size)),
          spectrum(area(size + 2)),
          forward(
              madePlan(fftw_plan_dft_r2c_1d(size, samples.get(), complexes(spectrum.get()), FFTW_ESTIMATE))),
          inverse(
              madePlan(fftw_plan_dft_c2r_1d(size, complexes(spectrum.get()), samples.get(), FFTW_ESTIMATE)))
    {
    }

    int size;
    double forwardFactor, inverseFactor;
    Area samples,
        spectrum;    // the spectrum as the library has it: with the imaginary parts that are always zero
    Plan forward, inverse;
};

namespace kernels {

void* aml8u(int bytes)
{
    constexpr int extra = alignment + sizeof(void*);
    if (bytes < 0 || bytes > INT_MAX - extra)
        return nullptr;
    char* given = static_cast<char*>(std::malloc(size_t(bytes) + extra));
    if (!given)
        return nullptr;

    const auto past = reinterpret_cast<uintptr_t>(given) + sizeof(void*);
    // With 8-byte pointers, extra is 72. If malloc's address lies 16 past a multiple of 64, past
    // leaves 24, and given + 48 is aligned. The shift is between 9 and 72, so the pointer fits
    // below the block and `bytes` fit after it.
    char* memory = given + extra - past % alignment;
    std::memcpy(memory - sizeof(void*), &given, sizeof(void*));
    return memory;
}

void afr8u(void* memory)
{
    void* given;
    std::memcpy(&given, static_cast<char*>(memory) - sizeof(void*), sizeof(void*));
    std::free(given);
}

void astnt(int) {}
void agtnt(int* threads)
{
    *threads = 1;
}
void asftz(int) {}
void asdaz(int) {}

void afir_(RealFft** spec, int order, int scaling, int)
{
    sharePlanner();
    *spec = new RealFft(order, scaling);
}

void afgr_(const RealFft*, int* workBytes)
{
    *workBytes = 0;
}
void affr_(RealFft* spec)
{
    delete spec;
}

void affri(double* data, RealFft* spec, void*)
{
    const int size = spec->size;
    double* spectrum = spec->spectrum.get();
    std::copy_n(data, size, spec->samples.get());
    fftw_execute(spec->forward.get());

    // FFTW puts Re N/2 at index N and a zero, Im 0, at index 1. For N = 8, spectrum[8] moves to
    // spectrum[1], and the first 8 doubles are the packed spectrum.
    spectrum[1] = spectrum[size];
    for (int i = 0; i < size; ++i)
        data[i] = spectrum[i] * spec->forwardFactor;
}

void afrri(double* data, RealFft* spec, void*)
{
    const int size = spec->size;
    double* spectrum = spec->spectrum.get();
    // The inverse plan may destroy its input, so the spectrum is filled anew for each call.
    std::copy_n(data, size, spectrum);
    spectrum[size] = data[1];
    spectrum[1] = spectrum[size + 1] = 0;
    fftw_execute(spec->inverse.get());

    for (int i = 0; i < size; ++i)
        data[i] = spec->samples[i] * spec->inverseFactor;
}

void afrsi(ARCH_TYPE64FC*, RealFft*, void*) {}
void afic_(ComplexFft**, int, int, int) {}
void afgc_(const ComplexFft*, int*) {}
void affci(ARCH_TYPE64FC*, ComplexFft*, void*) {}
void afrci(ARCH_TYPE64FC*, ComplexFft*, void*) {}
void affc_(ComplexFft*) {}
void ahir_(Hilbert**, int, int) {}
void ahxr_(const float*, ARCH_TYPE32FC*, Hilbert*) {}
void ahfr_(Hilbert*) {}

void acpfc(const double* packed, ARCH_TYPE64FC* full, int count)
{
    for (int bin = 1; bin < count / 2; ++bin) {
        full[bin] = {packed[2 * bin], packed[2 * bin + 1]};
        full[count - bin] = {packed[2 * bin], -packed[2 * bin + 1]};
    }
    // The arrays must differ: in place, this line would clear packed[1] before the next one reads
    // it as bin N/2.
    full[0] = {packed[0], 0};
    full[count / 2] = {packed[1], 0};
}

void ampfi(const double* a, double* b, int count)
{
    kernels::ampf_(a, b, b, count);
}

void ampf_(const double* a, const double* b, double* r, int count)
{
    // The first two doubles are separate real bins, not one complex value. Both are always
    // touched, so count must be at least 2.
    r[0] = a[0] * b[0];
    r[1] = a[1] * b[1];
    for (int i = 2; i < count; i += 2) {
        // Both parts are computed before either is stored, because r may be a or b, as in ampfi.
        const double re = b[i] * a[i] - b[i + 1] * a[i + 1];
        const double im = b[i + 1] * a[i] + b[i] * a[i + 1];
        r[i] = re;
        r[i + 1] = im;
    }
}

void amfci(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count)
{
    for (int i = 0; i < count; ++i)
        b[i] = {b[i].re * a[i].re - b[i].im * a[i].im, b[i].im * a[i].re + b[i].re * a[i].im};
}

void aafi_(const double* source, double* sum, int count)
{
    for (int i = 0; i < count; ++i)
        sum[i] += source[i];
}
}
