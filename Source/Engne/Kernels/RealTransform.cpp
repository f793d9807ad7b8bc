#include "Fourier.h"

std::unique_ptr<RealTransform> RealTransform::make(int order)
{
    return Fourier::make(1 << (order - 1));
}
