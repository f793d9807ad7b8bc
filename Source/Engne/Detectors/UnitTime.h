#pragma once

#include "CoreButl.h"

#include <optional>

// A time in the settings of a unit, in samples. Until somebody edits it, it also knows what the program file
// says: another rate begins with that again. Converted from rate to rate, and from save to save, a time would
// wear off.
class UnitTime {
public:
    UnitTime(long samples = 0) : samples(samples) {}
    static UnitTime read(double microseconds, int rate);

    operator long() const { return samples; }
    UnitTime at(int newRate, int oldRate) const;
    CoreAnsx text(int rate) const;    // for the file

private:
    long samples;
    std::optional<double> microseconds;
};
