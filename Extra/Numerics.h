#pragma once

#include <cmath>
#include <xmmintrin.h>

inline double gainOf(double decibels)
{
    return std::exp(decibels * 0.1151292546497);
}

// Replaces NaNs and infinities by 0, as they would stay in filters and followers for ever.
inline double finiteOrZero(double sample)
{
    return std::isfinite(sample) ? sample : 0.0;
}

// While such an object exists, the CPU treats denormal numbers as zero on the object's thread. Denormal
// numbers are slow, and frequent when a sound fades out.
class DenormalsAreZero {
public:
    DenormalsAreZero() { _mm_setcsr(before | 0x8040); }
    ~DenormalsAreZero() { _mm_setcsr(before); }
    DenormalsAreZero(const DenormalsAreZero&) = delete;
    DenormalsAreZero& operator=(const DenormalsAreZero&) = delete;

private:
    const unsigned before = _mm_getcsr();
};
