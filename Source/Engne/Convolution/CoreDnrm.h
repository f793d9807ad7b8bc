#pragma once

#include "FftInterface.h"

#include <xmmintrin.h>

// Sets the floating-point mode of a thread for as long as this object exists: subnormal numbers are treated
// as zero, floating-point exceptions don't interrupt the program, and results are rounded as `rounding`
// requires. Every thread that processes audio needs such an object.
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
