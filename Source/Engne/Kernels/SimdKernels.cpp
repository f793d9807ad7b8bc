/*
 * Adds samples times impulse responses into rings of pending sums, and does the arithmetic on
 * spectra and sample arrays around that. cnvm4 is the basic step for one sample, which cnvs1 runs
 * once per channel before it takes the outputs; cnvm2 merges two such steps into one pass. State
 * between calls lives in the caller's arrays alone.
 */
#include "SimdKernels.h"

#include <cmath>
#include <initializer_list>
#include <limits>

namespace kernels {

void cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft, double* outputRight,
           const double* kernelLeft, const double* kernelRight, double* ringLeft, double* ringRight,
           ptrdiff_t taps, ptrdiff_t position, void*)
{
    kernels::cnvm4(taps, position, inputLeft, kernelLeft, ringLeft);
    kernels::cnvm4(taps, position, inputRight, kernelRight, ringRight);
    *outputLeft = ringLeft[position];
    *outputRight = ringRight[position];
    // The next call's last tap adds to one of these places, which must then hold zero. With 4
    // taps, position 6 follows 5 and ends at ring[9], which is 5 + 4; position 4 follows 7 and
    // ends at ring[7].
    ringLeft[position] = ringLeft[position + taps] = 0;
    ringRight[position] = ringRight[position + taps] = 0;
}

void cnvm2(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
           ptrdiff_t position)
{
    const double first = input[0], second = input[1];
    double* __restrict window = ring + position;
    double* __restrict mirror = window - taps;

    window[0] = mirror[0] = kernel[0] * first + window[0];
    // The second sample is heard one place later, so place k takes its tap k - 1. Place 0 gets the
    // first sample alone.
    for (ptrdiff_t k = 1; k < taps; ++k)
        window[k] = mirror[k] = (kernel[k] * first + window[k]) + kernel[k - 1] * second;

    // Both outputs must be read before the next lines reuse their places for the tail.
    output[0] = window[0];
    output[1] = window[1];
    window[0] = window[taps] =
        kernel[taps - 1] * second;    // the later sample's last tap lies past the window
    window[1] = window[taps + 1] = 0;
}

void cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* kernel, double* ring)
{
    const double sample = *input;
    double* __restrict window = ring + position;
    // With 4 taps at position 6, the sums go to ring[6] to ring[9] and again to ring[2] to
    // ring[5]. After position 7 the caller returns to 4, and finds there what was meant for 8 and
    // on.
    double* __restrict mirror = window - taps;
    for (ptrdiff_t k = 0; k < taps; ++k)
        window[k] = mirror[k] = sample * kernel[k] + window[k];
}

void maacf(ptrdiff_t count, const float* a, const float* b, float* sum)
{
    for (ptrdiff_t i = 0; i < 2 * count; i += 2) {
        sum[i + 1] = (b[i + 1] * a[i] + sum[i + 1]) + b[i] * a[i + 1];
        sum[i] = (b[i] * a[i] + sum[i]) - b[i + 1] * a[i + 1];
    }
}

void maaca(ptrdiff_t count, const double* a, const double* b, double* sum)
{
    // The two real bins, 0 and N/2, have no imaginary parts to cross-multiply.
    sum[0] += a[0] * b[0];
    sum[1] += a[1] * b[1];
    for (ptrdiff_t i = 2; i < count; i += 2) {
        sum[i + 1] = (b[i + 1] * a[i] + sum[i + 1]) + b[i] * a[i + 1];
        sum[i] = (b[i] * a[i] + sum[i]) - b[i + 1] * a[i + 1];
    }
}

void mixr1(ptrdiff_t count, double** a, double** b, double gain)
{
    // If both pointers led to the same array, it would be multiplied twice.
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
        const double valueC = fromC[i], valueD = fromD[i];
        toA[i] = (cToA * valueC + dToA * valueD) + toA[i];
        toB[i] = (cToB * valueC + dToB * valueD) + toB[i];
    }
}

void mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains)
{
    // With length 10 and gainCount 4, each tail starts at index 6. gainCount must not exceed
    // length, or it would start before the array.
    for (double* tail : {a + length - gainCount, b + length - gainCount})
        for (ptrdiff_t i = 0; i < gainCount; ++i)
            tail[i] *= gains[i];
}

void kllad(ptrdiff_t count, double** values)
{
    double* all = *values;
    // min() is the smallest normal positive double, and itself stays. -0 becomes +0, and NaN stays
    // because the comparison is false for it.
    for (ptrdiff_t i = 0; i < count; ++i)
        if (std::fabs(all[i]) < std::numeric_limits<double>::min())
            all[i] = 0;
}
}
