#pragma once

#include "CoreParm.h"
#include "CoreRgfn.h"

// A raw function unit of a program ("RAWFUN1" to "RAWFUN5"): computes one value from the samples of two raw
// vectors, and writes it into the source that has the unit's name. The program owns the samples. The unit
// isn't thread-safe.
class CoreRfun {
public:
    static constexpr int iCsupportedraws = 2;    // number of raw vectors: C is list 0, D is list 1

    CoreRfun(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    // a and b are sources or numbers, c and d names of raw vectors.
    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& c, const CoreAnsx& d,
               const CoreAnsx& functionKey, int rate, bool unbounded);
    const CoreAnsx& getfr(int list) const { return rawNames[list == 0 ? 0 : 1]; }    // name of a raw vector
    // Attaches the samples of a raw vector.
    void setvl(int list, std::span<const double> values) { (list == 0 ? inputs.c : inputs.d) = values; }
    void chckv();    // switches the unit off if a raw vector is missing; called after they are attached

    bool isact() const { return active; }
    void updte();    // writes the result into the source; called once per update period

private:
    bool active = false;
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    CoreAnsx rawNames[iCsupportedraws];
    const CoreRgfn* function = DataRgfn().getgf("");
    CoreRgfn::FUNEXTENSION inputs;
    double lastFirst = 0;    // first C value at the last update; NaN before the first update
};
