#pragma once

#include "KeyedTable.h"

// A stereo function, such as a gain, a pan, mid/side or a crossfade. xtfun computes coefficients from two
// control values, and prcss applies them to samples.
class CoreBgfn : public KeyedRow {
public:
    struct CoreFext {
        double a = 0;    // the control values a and b, from 0 to 1
        double b = 0;
        double c1 = 0, c2 = 0, c3 = 0, c4 = 0;    // the coefficients
    };
    using Update = void (*)(CoreFext&);
    using Process = void (*)(const CoreFext&, double* left, double* right, int count);

    constexpr CoreBgfn(std::string_view key, Update update, Process process)
        : KeyedRow(key, key), update(update), process(process)
    {
    }

    void xtfun(CoreFext& values) const { update(values); }    // computes c1 to c4 after a change of a or b
    void prcss(const CoreFext& values, double* left, double* right, int count) const    // works in place
    {
        process(values, left, right, count);
    }

private:
    Update update;
    Process process;
};

struct DataBgfn : KeyedTable<CoreBgfn> {
    DataBgfn();
};
