// What a library transforms real samples with; VdspTransform.cpp takes its place in the one for vDSP.
#include "Fourier.h"

std::unique_ptr<RealTransform> RealTransform::make(int order)
{
    return Fourier::make(1 << (order - 1));
}
