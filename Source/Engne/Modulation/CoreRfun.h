#pragma once

#include "CoreParm.h"
#include "CoreRgfn.h"

// A raw function unit of a program ("RAWFUN1" to "RAWFUN5"): it makes one value of the values that two raw
// vectors hold, and writes it into the source that bears its name. The program attaches the vectors' samples
// while it loads, and owns them. The unit takes no lock.
class CoreRfun {
public:
    static constexpr int iCsupportedraws = 2;    // list 0 is C, list 1 is D

    CoreRfun(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    // a and b are sources or numbers, c and d names of raw vectors.
    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& c, const CoreAnsx& d,
               const CoreAnsx& functionKey, int rate, bool unbounded);
    const CoreAnsx& getfr(int list) const { return rawNames[list == 0 ? 0 : 1]; }
    void setvl(int list, std::span<const double> values) { (list == 0 ? inputs.c : inputs.d) = values; }
    void chckv();    // after that: a unit without both lists rests

    bool isact() const { return active; }
    void updte();    // once a period

private:
    bool active = false;
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    CoreAnsx rawNames[iCsupportedraws];
    const CoreRgfn* function = DataRgfn().getgf("");
    CoreRgfn::FUNEXTENSION inputs;
    double lastFirst = 0;    // the first C value of the last result; NaN before it
};
