// Replaces vDSP on systems without it. Has only the functions that VdspTransform.cpp uses.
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

FFTSetupD vDSP_create_fftsetupD(unsigned long order, int radix);    // one thread at a time may use a setup
void vDSP_destroy_fftsetupD(FFTSetupD setup);

// Copy complex values from an interleaved to a split array, and back. The stride of the interleaved array is
// in doubles: 2 for adjacent values.
void vDSP_ctozD(const DSPDoubleComplex* from, long strideFrom, const DSPDoubleSplitComplex* to, long strideTo,
                unsigned long count);
void vDSP_ztocD(const DSPDoubleSplitComplex* from, long strideFrom, DSPDoubleComplex* to, long strideTo,
                unsigned long count);

// Forward or inverse transform of 2^order samples in place. Even samples are in `realp`, odd ones in `imagp`.
// The forward transform returns the packed spectrum times 2. The inverse doesn't scale its result.
void vDSP_fft_zripD(FFTSetupD setup, const DSPDoubleSplitComplex* data, long stride, unsigned long order,
                    int direction);

void vDSP_vsmulD(const double* from, long strideFrom, const double* factor, double* to, long strideTo,
                 unsigned long count);
