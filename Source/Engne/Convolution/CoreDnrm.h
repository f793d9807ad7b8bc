#pragma once

#include "FftInterface.h"

#include <xmmintrin.h>

// Every thread that processes audio holds one of these meanwhile: subnormal numbers count as zero, nothing
// traps, and results are rounded as given. Its end gives the thread its own mode back.
class CoreDnrm {
public:
    enum iCrounding : unsigned { nearest, down, up, towardZero };

    explicit CoreDnrm(iCrounding rounding = towardZero) : before(_mm_getcsr())
    {
        _mm_setcsr(flushToZero | maskExceptions | denormalsAreZero | rounding << 13);
        asftz(1);
        asdaz(1);
    }
    ~CoreDnrm() { _mm_setcsr(before & ~exceptionFlags); }
    CoreDnrm(const CoreDnrm&) = delete;
    CoreDnrm& operator=(const CoreDnrm&) = delete;

private:
    static constexpr unsigned flushToZero = 0x8000, maskExceptions = 0x1F80, denormalsAreZero = 0x0040,
                              exceptionFlags = 0x003F;

    unsigned before;
};
