// A build's own entries: the kernels as they were compiled for its instruction set.
#include "SimdKernels.h"

// The answer is constant: reaching a build's own entry already means that one is loaded.
int asmbridge_test()
{
    return 1;
}
bool asmbridge_issm2()
{
    return true;
}

// position has to lie between taps and 2 * taps - 1: the kernel writes from position - taps up to
// position + taps.
void asmbridge_cnvs1(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused)
{
    kernels::cnvs1(inputLeft, inputRight, outputLeft, outputRight, kernelLeft, kernelRight, ringLeft,
                   ringRight, taps, position, unused);
}

// Shares its kernel with asmbridge_cnvs1, so a change to cnvs1 changes both entries.
void asmbridge_cnvs5(const double* inputLeft, const double* inputRight, double* outputLeft,
                     double* outputRight, const double* kernelLeft, const double* kernelRight,
                     double* ringLeft, double* ringRight, ptrdiff_t taps, ptrdiff_t position, void* unused)
{
    kernels::cnvs1(inputLeft, inputRight, outputLeft, outputRight, kernelLeft, kernelRight, ringLeft,
                   ringRight, taps, position, unused);
}

// Two samples use up two places of the ring, so position moves on by 2 between calls. With 4 taps
// it takes the values 4 and 6.
void asmbridge_cnvm2(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position)
{
    kernels::cnvm2(input, output, kernel, ring, taps, position);
}

void asmbridge_cnvm6(const double* input, double* output, const double* kernel, double* ring, ptrdiff_t taps,
                     ptrdiff_t position)
{
    kernels::cnvm2(input, output, kernel, ring, taps, position);
}

// Here taps and position come first, unlike in asmbridge_cnvm2.
void asmbridge_cnvm4(ptrdiff_t taps, ptrdiff_t position, const double* input, const double* kernel,
                     double* ring)
{
    kernels::cnvm4(taps, position, input, kernel, ring);
}

// count means complex values here, but doubles in asmbridge_maaca: a count of 8 covers 16 floats
// here and 8 doubles there.
void asmbridge_maacf(ptrdiff_t count, const float* a, const float* b, float* sum)
{
    kernels::maacf(count, a, b, sum);
}

void asmbridge_maaca(ptrdiff_t count, const double* a, const double* b, double* sum)
{
    kernels::maaca(count, a, b, sum);
}

void asmbridge_mixr1(ptrdiff_t count, double** a, double** b, double gain)
{
    kernels::mixr1(count, a, b, gain);
}

void asmbridge_mixr2(ptrdiff_t count, double** a, double** b, double** c, double** d, double gain)
{
    kernels::mixr2(count, a, b, c, d, gain);
}

// The shares of d come in the order B, A, those of c in the order A, B. All four are doubles, so
// the compiler won't notice an exchange.
void asmbridge_mixr3(ptrdiff_t count, double** a, double** b, double** c, double** d, double cToA,
                     double cToB, double dToB, double dToA)
{
    kernels::mixr3(count, a, b, c, d, cToA, cToB, dToB, dToA);
}

void asmbridge_mkefo(ptrdiff_t length, ptrdiff_t gainCount, double* a, double* b, const double* gains)
{
    kernels::mkefo(length, gainCount, a, b, gains);
}

void asmbridge_kllad(ptrdiff_t count, double** values)
{
    kernels::kllad(count, values);
}

// The counter is neither read nor changed, so the result says nothing about its value.
int asmbridge_ininc(int*)
{
    return 0;
}
int asmbridge_indec(int*)
{
    return 0;
}
