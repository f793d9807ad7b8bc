#pragma once

#include "CoreParm.h"
#include "CoreRgfn.h"

// A raw function unit of a program ("RAWFUN1" to "RAWFUN5"): computes one value from the data of two RAW
// sections, and writes it into the modulation source that has the unit's name. The program owns the data. The
// unit isn't thread-safe.
class CoreRfun {
public:
    static constexpr int iCsupportedraws = 2;    // number of RAW sections: c (list 0) and d (list 1)

    CoreRfun(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    // a and b are sources or numbers, c and d names of RAW sections.
    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& c, const CoreAnsx& d,
               const CoreAnsx& functionKey, int rate, bool unbounded);
    void setrt(int rate);                                                            // sets the sample rate
    const CoreAnsx& getfr(int list) const { return rawNames[list == 0 ? 0 : 1]; }    // name of a RAW section
    // Sets the data of c (`list` 0) or d (`list` 1), without copying them.
    void setvl(int list, std::span<const double> values) { (list == 0 ? inputs.c : inputs.d) = values; }
    void chckv();    // switches the unit off if c or d has no data; called after the data are set

    bool isact() const { return active; }
    void updte();    // writes the result into the output source; called every update period

private:
    bool active = false;
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    CoreAnsx rawNames[iCsupportedraws];
    const CoreRgfn* function = DataRgfn().getgf("");
    CoreRgfn::FUNEXTENSION inputs;
    double lastFirst = 0;    // `inputs.c[0]` at the last update; NaN after setrt
};
