/*
 * Processes blocks of samples and spectra in buffers that the caller owns, and keeps no state
 * between calls. The convolution adds each input sample, scaled by the whole response, to a ring
 * of pending output, which the caller must preserve from one sample to the next. Products of
 * spectra share one template for float and double. The mixing functions take addresses of
 * pointers, but change only the samples behind them. Aliases at the end export the same code under
 * the interface's names.
 */
#include "SimdFunctions.h"

#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <limits>

// Convolves one stereo sample. Both inputs are read before an output is written, so an output may
// replace its input.
void cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft, double* outputRight,
           const double* responseLeft, const double* responseRight, double* ringLeft, double* ringRight,
           ptrdiff_t taps, ptrdiff_t position, void*)
{
    cnvm4(taps, position, inputLeft, responseLeft, ringLeft);
    cnvm4(taps, position, inputRight, responseRight, ringRight);
    *outputLeft = ringLeft[position];
    *outputRight = ringRight[position];
    // Clears the slot just output, and the one that enters the window at the next position. With 4
    // taps at position 5, the window is 5 to 8, so slot 9 must be 0 before position 6 adds to it.
    ringLeft[position] = ringLeft[position + taps] = 0;
    ringRight[position] = ringRight[position + taps] = 0;
}

void cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* response, double* ring)
{
    const double sample = *input;
    double* __restrict window = ring + position;
    // The copy lies directly before the window, so the ring's memory must begin at or before
    // ring[position - taps]. Thanks to the copy, the caller can step back by `taps`: with 4 taps,
    // after position 7, slots 4 to 7 equal slots 8 to 11 once cnvs1 has cleared 7 and 11.
    double* __restrict mirror = window - taps;
    for (ptrdiff_t k = 0; k < taps; ++k)
        window[k] = mirror[k] = sample * response[k] + window[k];
}

namespace {

template <typename Real>
void addProducts(ptrdiff_t count, const Real* a, const Real* b, Real* __restrict sum)
{
    // `count` is in complex values. For a = 1+2i and b = 3+4i, this adds 3 - 8 = -5 to the real
    // part and 4 + 6 = 10 to the imaginary part. Regrouping the sums can change their rounding.
    for (ptrdiff_t i = 0; i < 2 * count; i += 2) {
        sum[i + 1] = (b[i + 1] * a[i] + sum[i + 1]) + b[i] * a[i + 1];
        sum[i] = (b[i] * a[i] + sum[i]) - b[i + 1] * a[i + 1];
    }
}
}

void maacf(ptrdiff_t count, const float* a, const float* b, float* sum)
{
    addProducts(count, a, b, sum);
}

// The first two values of a packed spectrum are real, so they are added separately. The loop still runs over
// them, to keep its vectors aligned.
void maaca(ptrdiff_t count, const double* a, const double* b, double* sum)
{
    // Must precede the loop, which overwrites both sums. With a = 2, 3 and b = 5, 7, these add 10
    // and 21, where the loop would add -11 and 29. `count` must be even and at least 2.
    const double zero = sum[0] + a[0] * b[0], half = sum[1] + a[1] * b[1];
    addProducts(count / 2, a, b, sum);
    sum[0] = zero;
    sum[1] = half;
}

void mixr1(ptrdiff_t count, double** a, double** b, double gain)
{
    // If both pointers lead to the same buffer, the gain is applied twice.
    for (double* values : {*a, *b})
        for (ptrdiff_t i = 0; i < count; ++i)
            values[i] *= gain;
}

void mixr2(ptrdiff_t count, double** a, double** b, double** c, double** d, double gain)
{
    double *toA = *a, *toB = *b;
    const double *fromC = *c, *fromD = *d;
    for (ptrdiff_t i = 0; i < count; ++i) {
        toA[i] += gain * fromC[i];
        toB[i] += gain * fromD[i];
    }
}

void mixr3(ptrdiff_t count, double** a, double** b, double** c, double** d, double cToA, double cToB,
           double dToB, double dToA)
{
    double *toA = *a, *toB = *b;
    const double *fromC = *c, *fromD = *d;
    for (ptrdiff_t i = 0; i < count; ++i) {
        // Reads both sources before writing, so toB gets the old value of c even if c and a are
        // the same buffer.
        const double valueC = fromC[i], valueD = fromD[i];
        toA[i] = (cToA * valueC + dToA * valueD) + toA[i];
        toB[i] = (cToB * valueC + dToB * valueD) + toB[i];
    }
}

void mixr4(ptrdiff_t count, double* __restrict sum, double share, const double* a, double gainA,
           const double* b, double gainB)
{
    constexpr double smallest = std::numeric_limits<double>::min();
    for (ptrdiff_t i = 0; i < count; ++i) {
        const double mixed = (share * sum[i] + gainA * a[i]) + gainB * b[i];
        // Replaces results below the smallest normal double, about 2.2e-308, by 0, so that a sum
        // fading through `share` doesn't linger in slow denormals. NaN fails the comparison and is
        // kept.
        sum[i] = std::abs(mixed) < smallest ? 0 : mixed;
    }
}

void mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains)
{
    // Only the ends of the buffers change: with length 512 and 64 gains, gains[0] scales element
    // 448 and gains[63] element 511. gainCount must not exceed `length`.
    for (double* tail : {a + length - gainCount, b + length - gainCount})
        for (ptrdiff_t i = 0; i < gainCount; ++i)
            tail[i] *= gains[i];
}

// Works on integers, because loading a signalling NaN as a double would change it in a 32-bit program.
void kllad(ptrdiff_t count, double** values)
{
    typedef uint64_t Bits __attribute__((may_alias));
    constexpr uint64_t exponent = 0x7FF0000000000000;
    Bits* all = reinterpret_cast<Bits*>(*values);
    // Without exponent bits, a value is a denormal or a zero, and becomes +0, even from -0.
    // Infinities and NaNs have these bits set and stay as they are.
    for (ptrdiff_t i = 0; i < count; ++i)
        all[i] = all[i] & exponent ? all[i] : 0;
}

bool issm2()
{
    return __builtin_cpu_supports("sse2");
}
int ininc(int* counter)
{
    return __atomic_add_fetch(counter, 1, __ATOMIC_SEQ_CST);
}
int indec(int* counter)
{
    // Returns the new value, so when several threads count down to 0, just one of them gets 0.
    return __atomic_sub_fetch(counter, 1, __ATOMIC_SEQ_CST);
}

decltype(cnvs5) cnvs5 [[gnu::alias("cnvs1")]];

// The interface's names for the functions above. They are weak symbols: in the dispatcher's library, the
// functions of SimdDispatcher.cpp replace them.
decltype(cnvs1) asmbridge_cnvs1 [[gnu::weak, gnu::alias("cnvs1")]];
decltype(cnvs5) asmbridge_cnvs5 [[gnu::weak, gnu::alias("cnvs5")]];
decltype(cnvm4) asmbridge_cnvm4 [[gnu::weak, gnu::alias("cnvm4")]];
decltype(maacf) asmbridge_maacf [[gnu::weak, gnu::alias("maacf")]];
decltype(maaca) asmbridge_maaca [[gnu::weak, gnu::alias("maaca")]];
decltype(mixr1) asmbridge_mixr1 [[gnu::weak, gnu::alias("mixr1")]];
decltype(mixr2) asmbridge_mixr2 [[gnu::weak, gnu::alias("mixr2")]];
decltype(mixr3) asmbridge_mixr3 [[gnu::weak, gnu::alias("mixr3")]];
decltype(mixr4) asmbridge_mixr4 [[gnu::weak, gnu::alias("mixr4")]];
decltype(mkefo) asmbridge_mkefo [[gnu::weak, gnu::alias("mkefo")]];
decltype(kllad) asmbridge_kllad [[gnu::weak, gnu::alias("kllad")]];
decltype(issm2) asmbridge_issm2 [[gnu::weak, gnu::alias("issm2")]];
decltype(ininc) asmbridge_ininc [[gnu::weak, gnu::alias("ininc")]];
decltype(indec) asmbridge_indec [[gnu::weak, gnu::alias("indec")]];
[[gnu::weak]] int asmbridge_test()
{
    return 1;
}
