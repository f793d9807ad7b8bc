#pragma once

#include "KeyedTable.h"

// A function that computes one value from the data of a program's RAW sections, such as a smoothing
// coefficient from a measured time constant. RAW sections and raw function units evaluate it.
class CoreRgfn : public KeyedRow {
public:
    struct FUNEXTENSION {
        double a = 0;    // input from 0 to 1, like b
        double b = 0;
        std::span<const double> c;    // data of the sections c and d; without data, they read as 0
        std::span<const double> d;
        double rate = 0;    // samples a second
        bool unbounded = false;
    };
    using Function = double (*)(const FUNEXTENSION&);

    constexpr CoreRgfn(std::string_view key, std::string_view label, Function function, bool single)
        : KeyedRow(key, label), function(function), single(single)
    {
    }

    double xtfun(const FUNEXTENSION& inputs) const;    // returns the value: -1 to 1, unless `unbounded`
    bool issgc() const { return single; }              // returns whether only c[0], d[0] and the rate matter

private:
    Function function;
    bool single;
};

struct DataRgfn : KeyedTable<CoreRgfn> {
    DataRgfn();
};
