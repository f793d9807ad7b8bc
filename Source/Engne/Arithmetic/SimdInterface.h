// C interface of the SIMD functions: the inner loops of direct convolution, and arithmetic on impulse
// responses and spectra. The library libQuor00x64 passes the calls to its build for this CPU.
//
// A ring holds the output sums of one channel: 3n doubles for n taps. A call adds its products to the n sums
// from `position` on, and also writes these sums n places earlier. `position` begins at n. After each call,
// the caller increases it by the number of samples. At 2n, the caller sets it back to n, where the copies
// are. An array that a call writes must not overlap the call's other arrays.
#pragma once

#include <stdbool.h>
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int asmbridge_test(void);      // returns 1 if the build for this CPU is loaded, else 2
bool asmbridge_issm2(void);    // returns whether SIMD functions are available

// Convolve one sample of two channels. Each channel's result is moved from its ring to its output. The two
// functions are identical.
void asmbridge_cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* responseLeft, const double* responseRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);
void asmbridge_cnvs5(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* responseLeft, const double* responseRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused);

// Convolve two samples of one channel. `taps` and `position` must be even. `response` and `ring` must be
// aligned to 16 bytes. The two functions are identical.
void asmbridge_cnvm2(const double* input, double* output, const double* response, double* ring,
                     ptrdiff_t taps, ptrdiff_t position);
void asmbridge_cnvm6(const double* input, double* output, const double* response, double* ring,
                     ptrdiff_t taps, ptrdiff_t position);

// Convolves one sample of one channel, but doesn't output the result. The caller must read it from
// ring[position], and then set ring[position] and ring[position + taps] to 0.
void asmbridge_cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* response,
                     double* ring);

// Convolves `frames` samples of one channel, and adds the taps + frames - 1 results to the array `sums`.
// `sums` must have room for n values, where n is taps + frames - 1, rounded up to a multiple of 64.
// `response` points to the first tap. There must be frames - 1 zeros before the taps, and zeros after them up
// to response[n - 1]. The 32-bit library lacks this function.
void asmbridge_cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* response,
                     double* sums);

// Add the complex products of `a` and `b` to `sum`. For maacf, the arrays have `count` complex values. For
// maaca, they are packed spectra (see FftInterface.h) of `count` doubles.
void asmbridge_maacf(ptrdiff_t count, const float* a, const float* b, float* sum);
void asmbridge_maaca(ptrdiff_t count, const double* a, const double* b, double* sum);

// `a` to `d` point to pointers to arrays.
//     mixr1: a *= gain, b *= gain
//     mixr2: a += gain * c, b += gain * d
//     mixr3: a += cToA * c + dToA * d, b += cToB * c + dToB * d
void asmbridge_mixr1(ptrdiff_t count, double** a, double** b, double gain);
void asmbridge_mixr2(ptrdiff_t count, double** a, double** b, double** c, double** d, double gain);
void asmbridge_mixr3(ptrdiff_t count, double** a, double** b, double** c, double** d, double cToA,
                     double cToB, double dToB, double dToA);
void asmbridge_kllad(ptrdiff_t count, double** values);    // turns zero and subnormal values to +0

// sum = share * sum + gainA * a + gainB * b. Zero and subnormal results become +0.
void asmbridge_mixr4(ptrdiff_t count, double* sum, double share, const double* a, double gainA,
                     const double* b, double gainB);

// Multiplies the last `gainCount` of `length` values by `gains`, in both arrays.
void asmbridge_mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains);

// Add 1 to a counter or subtract 1, atomically, and return the result. In libQuor00x64, both only return 0.
int asmbridge_ininc(int* counter);
int asmbridge_indec(int* counter);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
