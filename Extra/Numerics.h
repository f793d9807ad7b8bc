#pragma once

#include <cmath>
#include <xmmintrin.h>

inline double gainOf(double decibels)
{
    return std::exp(decibels * 0.1151292546497);
}

// Whatever remembers samples takes them in through this: a NaN or an infinity would stay in it for ever.
inline double finiteOrZero(double sample)
{
    return std::isfinite(sample) ? sample : 0.0;
}

// While it lives, numbers too small for the processor's quick path count as zero. Fading sound is full of
// them.
class DenormalsAreZero {
public:
    DenormalsAreZero() { _mm_setcsr(before | 0x8040); }
    ~DenormalsAreZero() { _mm_setcsr(before); }
    DenormalsAreZero(const DenormalsAreZero&) = delete;
    DenormalsAreZero& operator=(const DenormalsAreZero&) = delete;

private:
    const unsigned before = _mm_getcsr();
};
