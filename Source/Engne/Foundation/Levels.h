#pragma once

#include "CoreButl.h"

#include <cmath>

// Conversions between gains and decibels, and between bipolar values (modulation sources, -1 to 1) and
// unipolar ones (0 to 1). Subnormal values become 0.

inline double decibelsOf(double gain)    // returns at least CoreButl::dCdbmin
{
    if (gain > 0 && !CoreButl::isnul(gain))
        return CoreButl::max__(20 * std::log10(gain), CoreButl::dCdbmin);
    return CoreButl::dCdbmin;
}

inline double gainOf(double decibels)
{
    return std::pow(10, 0.05 * CoreButl::flush(decibels));
}

inline double toUnipolar(double bipolar)
{
    return CoreButl::flush(0.5 * bipolar + 0.5);
}

inline double toBipolar(double unipolar)
{
    return CoreButl::isnul(unipolar) ? -1 : CoreButl::flush(2 * unipolar - 1);
}

inline double signOf(double x)    // returns 1, -1 or 0, without a branch
{
    return (x > 0) - (x < 0);
}

inline bool isAudible(double sample)
{
    return std::abs(sample) > 1e-5;    // −100 dB
}
