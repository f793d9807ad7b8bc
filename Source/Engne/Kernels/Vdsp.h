// Stands in for vDSP on systems without it: the part that VdspTransform.cpp uses.
#pragma once

struct DSPDoubleComplex {
    double real, imag;
};

struct DSPDoubleSplitComplex {
    double *realp, *imagp;
};

using FFTSetupD = struct OpaqueFFTSetupD*;

constexpr int kFFTRadix2 = 0;
constexpr int kFFTDirection_Forward = 1;
constexpr int kFFTDirection_Inverse = -1;

FFTSetupD vDSP_create_fftsetupD(unsigned long order, int radix);    // the setup serves one thread at a time
void vDSP_destroy_fftsetupD(FFTSetupD setup);

// Copy complex values from interleaved to split arrays, and back. Strides of interleaved values count
// doubles.
void vDSP_ctozD(const DSPDoubleComplex* from, long strideFrom, const DSPDoubleSplitComplex* to, long strideTo,
                unsigned long count);
void vDSP_ztocD(const DSPDoubleSplitComplex* from, long strideFrom, DSPDoubleComplex* to, long strideTo,
                unsigned long count);

// Transforms 2^order samples, split into even and odd ones, to twice their packed spectrum in place; or back,
// without scaling.
void vDSP_fft_zripD(FFTSetupD setup, const DSPDoubleSplitComplex* data, long stride, unsigned long order,
                    int direction);

void vDSP_vsmulD(const double* from, long strideFrom, const double* factor, double* to, long strideTo,
                 unsigned long count);
