// The SIMD kernels' C interface: the inner loops of the direct-form convolution engines, and operations on
// whole kernels. libQuor00x64 offers it and passes each call to the build made for this CPU.
//
// A ring holds the sums to come of one channel. A step of n taps at position p adds to ring[p … p+n-1] and
// keeps the same sums n places lower, so that the window stays whole when p returns from 2n to n: a ring has
// 3n doubles. Counts are at least 1. No two arrays of a call may overlap, unless it says so.
#pragma once

#include <stdbool.h>
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int asmbridge_test(void);      // 1: a build for this CPU is loaded, 2: none is
bool asmbridge_issm2(void);    // whether the SIMD engines may run: a build is loaded

// One sample through two channels: takes the output from the rings and clears its place.
void asmbridge_cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);
void asmbridge_cnvs5(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);

// Two samples through one channel. Taps and position are even, kernel and ring aligned to 16 bytes.
void asmbridge_cnvm2(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position);
void asmbridge_cnvm6(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position);

// One sample into one channel: the caller takes the output and clears ring[p] and ring[p+n].
void asmbridge_cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* kernel,
                     double* ring);

// A piece of samples into one channel, for which the ring is a plain array: adds input * kernel to the sums.
// There are taps + frames - 1 of them, and zeros up to the next multiple of 64. The kernel, too, has zeros
// behind it, up to the same place, and frames - 1 in front. Not in the 32-bit library.
void asmbridge_cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel,
                     double* sums);

// Products added to a sum: of count complex floats, and of packed spectra (see FftInterface.h) of count
// doubles.
void asmbridge_maacf(ptrdiff_t count, const float* a, const float* b, float* sum);
void asmbridge_maaca(ptrdiff_t count, const double* a, const double* b, double* sum);

// These take the addresses of the callers' array pointers. The first scales both arrays, the others add to a
// and b: gain times c and d, or a share of each.
void asmbridge_mixr1(ptrdiff_t count, double** a, double** b, double gain);
void asmbridge_mixr2(ptrdiff_t count, double** a, double** b, double** c, double** d, double gain);
void asmbridge_mixr3(ptrdiff_t count, double** a, double** b, double** c, double** d, double cToA,
                     double cToB, double dToB, double dToA);
void asmbridge_kllad(ptrdiff_t count, double** values);    // zero and subnormal values become +0

// What most mixes need, at once: keeps a share of the sum, adds a and b with their gains, and turns zero and
// subnormal results to +0. The same array may be a and b.
void asmbridge_mixr4(ptrdiff_t count, double* sum, double share, const double* a, double gainA,
                     const double* b, double gainB);

// Multiplies the last values of both arrays by the gains.
void asmbridge_mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains);

int asmbridge_ininc(int* counter);    // the 32-bit library counts, atomically; this one answers 0
int asmbridge_indec(int* counter);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
