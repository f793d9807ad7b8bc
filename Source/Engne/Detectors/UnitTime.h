#pragma once

#include "CoreButl.h"

#include <optional>

// A time in the settings of a unit, in samples. Until new samples are assigned, it also keeps the
// microseconds of the program file: if only the samples were converted, each change of the rate would add a
// rounding error.
class UnitTime {
public:
    UnitTime(long samples = 0) : samples(samples) {}
    static UnitTime read(double microseconds, int rate);    // takes the microseconds of a program file

    operator long() const { return samples; }
    UnitTime at(int newRate, int oldRate) const;    // returns the time for another rate
    CoreAnsx text(int rate) const;                  // returns the text for the program file

private:
    long samples;
    std::optional<double> microseconds;
};
