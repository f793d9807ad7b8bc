// RealTransform with our own FFT. libZeph04x64 is built with VdspTransform.cpp in place of this file.
#include "Fourier.h"

std::unique_ptr<RealTransform> RealTransform::make(int order)
{
    return Fourier::make(1 << (order - 1));
}
