// The real transform of all libraries but the one for vDSP, which has VdspTransform.cpp instead.
#include "Fourier.h"

std::unique_ptr<RealTransform> RealTransform::make(int order)
{
    return Fourier::make(1 << (order - 1));
}
