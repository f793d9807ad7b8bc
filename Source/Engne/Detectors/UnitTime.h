#pragma once

#include "CoreButl.h"

#include <optional>

// A time in the settings of a follower or an envelope, in samples. A time from a program file, or one that
// was converted to another sample rate, also keeps its exact length in microseconds. So repeated changes of
// the rate add no rounding errors, and a program has the same times as if it had been loaded at the new rate.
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
    bool converted = false;    // whether `at` has returned this time: `text` then returns the exact length
};
