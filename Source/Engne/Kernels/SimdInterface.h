// The SIMD kernels' C interface: the inner loops of the direct-form convolution engines, and arithmetic on
// impulse responses and spectra. Arguments call an impulse response `kernel`. libQuor00x64 offers the
// interface and passes each call to the build made for this CPU.
//
// A ring holds the sums for the next outputs of one channel. A call with n taps at position p adds to n
// places of the ring from p on, and stores the same sums n places lower, where the next calls find them when
// p returns from 2n to n. So a ring has 3n doubles. Counts are at least 1. An array that a call writes must
// not overlap its other arrays.
#pragma once

#include <stdbool.h>
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int asmbridge_test(void);      // returns 1 if a build for this CPU is loaded, else 2
bool asmbridge_issm2(void);    // returns whether the SIMD engines can run

// Convolves one sample of two channels. Takes the output out of the rings, leaving zeros. Both functions do
// the same.
void asmbridge_cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);
void asmbridge_cnvs5(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);

// Convolves two samples of one channel. `taps` and `position` have to be even, `kernel` and `ring` aligned to
// 16 bytes. Both functions do the same.
void asmbridge_cnvm2(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position);
void asmbridge_cnvm6(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position);

// Convolves one sample of one channel, without output: the caller has to take ring[position], and to clear
// ring[position] and ring[position + taps].
void asmbridge_cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* kernel,
                     double* ring);

// Convolves a piece of samples of one channel, and adds the result to a plain array instead of a ring. `sums`
// gets taps + frames - 1 values, and needs room up to the next multiple of 64. `kernel` needs frames - 1
// zeros before its taps, and zeros after them up to the same multiple. Not in the 32-bit library.
void asmbridge_cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel,
                     double* sums);

// Add the products of `a` and `b` to `sum`: maacf for `count` complex floats, maaca for packed spectra (see
// FftInterface.h) of `count` doubles.
void asmbridge_maacf(ptrdiff_t count, const float* a, const float* b, float* sum);
void asmbridge_maaca(ptrdiff_t count, const double* a, const double* b, double* sum);

// `a` to `d` are the addresses of pointers to arrays. mixr1 multiplies a and b by the gain. mixr2 adds c
// times the gain to a, and d times the gain to b. mixr3 adds a share of c and a share of d to each of a and
// b.
void asmbridge_mixr1(ptrdiff_t count, double** a, double** b, double gain);
void asmbridge_mixr2(ptrdiff_t count, double** a, double** b, double** c, double** d, double gain);
void asmbridge_mixr3(ptrdiff_t count, double** a, double** b, double** c, double** d, double cToA,
                     double cToB, double dToB, double dToA);
void asmbridge_kllad(ptrdiff_t count, double** values);    // turns zero and subnormal values to +0

// Multiplies `sum` by `share`, adds a and b times their gains, and turns zero and subnormal results to +0.
void asmbridge_mixr4(ptrdiff_t count, double* sum, double share, const double* a, double gainA,
                     const double* b, double gainB);

// Multiplies the last `gainCount` of `length` values by `gains`, in both arrays.
void asmbridge_mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains);

// Add 1 to a counter, or subtract 1, atomically, and return the result. In libQuor00x64, they only return 0.
int asmbridge_ininc(int* counter);
int asmbridge_indec(int* counter);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
