#pragma once

#include "KeyedTable.h"

// A function that makes one value of what a program's raw vectors hold, mostly a smoothing coefficient of a
// measured time constant. Raw vectors and raw function units evaluate them.
class CoreRgfn : public KeyedRow {
public:
    struct FUNEXTENSION {
        double a = 0;    // from 0 to 1, as b
        double b = 0;
        std::span<const double> c;    // an empty list reads 0
        std::span<const double> d;
        double rate = 0;    // samples a second
        bool unbounded = false;
    };
    using Function = double (*)(const FUNEXTENSION&);

    constexpr CoreRgfn(std::string_view key, std::string_view label, Function function, bool single)
        : KeyedRow(key, label), function(function), single(single)
    {
    }

    double xtfun(const FUNEXTENSION& inputs) const;    // limited to -1 to 1, unless unbounded
    bool issgc() const { return single; }              // reads only the first values and the rate

private:
    Function function;
    bool single;
};

struct DataRgfn : KeyedTable<CoreRgfn> {
    DataRgfn();
};
