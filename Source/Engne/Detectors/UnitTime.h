#pragma once

#include "CoreButl.h"

#include <optional>

// A time in the settings of a follower or an envelope, in samples. A time that was converted to another
// sample rate also keeps its exact length in microseconds, and so does one that a program file gives with a
// fraction. So repeated changes of the rate add no rounding errors.
class UnitTime {
public:
    UnitTime(long samples = 0) : samples(samples) {}
    static UnitTime read(double microseconds, int rate);    // converts the microseconds of a program file

    operator long() const { return samples; }
    UnitTime at(int newRate, int oldRate) const;    // returns the time converted to `newRate`
    CoreAnsx text(int rate) const;                  // returns the text for the program file

private:
    long samples;
    std::optional<double> microseconds;
};
