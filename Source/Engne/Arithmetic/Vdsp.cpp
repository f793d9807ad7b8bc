/*
 * Implements a few vDSP calls on top of Fourier. A setup owns the transform and a work array with
 * half as many complex values as there are samples. vDSP_fft_zripD interleaves the split data into
 * this array, transforms it there and splits it again, so two transforms can't share a setup at
 * the same time.
 */
#include "Vdsp.h"
#include "Fourier.h"

#include <vector>

struct OpaqueFFTSetupD {
    // An order of 10 means 1024 samples, held as 512 complex values.
    explicit OpaqueFFTSetupD(unsigned long order)
        : fourier(Fourier::make((1 << order) / 2)), values((1ul << order) / 2)
    {
    }

    std::unique_ptr<Fourier> fourier;
    std::vector<DSPDoubleComplex> values;
};

FFTSetupD vDSP_create_fftsetupD(unsigned long order, int)
{
    return new OpaqueFFTSetupD(order);
}
void vDSP_destroy_fftsetupD(FFTSetupD setup)
{
    delete setup;
}

// As in vDSP, the stride of the interleaved array is in doubles, not in complex values.
void vDSP_ctozD(const DSPDoubleComplex* from, long strideFrom, const DSPDoubleSplitComplex* to, long strideTo,
                unsigned long count)
{
    for (unsigned long i = 0; i < count; ++i) {
        to->realp[i * strideTo] = from[i * strideFrom / 2].real;
        to->imagp[i * strideTo] = from[i * strideFrom / 2].imag;
    }
}

void vDSP_ztocD(const DSPDoubleSplitComplex* from, long strideFrom, DSPDoubleComplex* to, long strideTo,
                unsigned long count)
{
    for (unsigned long i = 0; i < count; ++i)
        to[i * strideTo / 2] = {from->realp[i * strideFrom], from->imagp[i * strideFrom]};
}

void vDSP_fft_zripD(FFTSetupD setup, const DSPDoubleSplitComplex* data, long stride, unsigned long order,
                    int direction)
{
    const unsigned long half = (1ul << order) / 2;
    double* values = &setup->values.data()->real;
    // Puts the samples back in their natural order: realp[1] and imagp[1] become samples 2 and 3.
    vDSP_ztocD(data, stride, setup->values.data(), 2, half);
    if (direction == kFFTDirection_Forward)
        setup->fourier->realForward(values, 2);
    else
        setup->fourier->realInverse(values, 1);
    vDSP_ctozD(setup->values.data(), 2, data, stride, half);
}

void vDSP_vsmulD(const double* from, long strideFrom, const double* factor, double* to, long strideTo,
                 unsigned long count)
{
    // Each value is read before its place is written, so `from` and `to` may be the same array if
    // the strides are equal.
    for (unsigned long i = 0; i < count; ++i)
        to[i * strideTo] = from[i * strideFrom] * *factor;
}
