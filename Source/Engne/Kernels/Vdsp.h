// The part of the platform's vDSP that the FFT library for it uses, for systems without it.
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

FFTSetupD vDSP_create_fftsetupD(unsigned long order, int radix);    // serves one thread at a time here
void vDSP_destroy_fftsetupD(FFTSetupD setup);

void vDSP_ctozD(const DSPDoubleComplex* from, long strideFrom, const DSPDoubleSplitComplex* to, long strideTo,
                unsigned long count);
void vDSP_ztocD(const DSPDoubleSplitComplex* from, long strideFrom, DSPDoubleComplex* to, long strideTo,
                unsigned long count);

// 2^order samples, even and odd ones apart, to their packed spectrum doubled; and back, not scaled.
void vDSP_fft_zripD(FFTSetupD setup, const DSPDoubleSplitComplex* data, long stride, unsigned long order,
                    int direction);

void vDSP_vsmulD(const double* from, long strideFrom, const double* factor, double* to, long strideTo,
                 unsigned long count);
