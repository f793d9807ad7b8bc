#pragma once

#include "CoreBgfn.h"
#include "CoreParm.h"

// A blender of a program: a stereo function (CoreBgfn) whose control values come from modulation sources. It
// isn't thread-safe.
class CoreBfun {
public:
    explicit CoreBfun(const CoreSptr<DataSrce>& sources);

    // Switches the blender on. `a` and `b` are sources or numbers.
    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& functionKey);
    void setvl() { active = false; }
    bool isact() const { return active; }

    void updte();    // reads the sources again; called every update period
    void prcss(double& left, double& right) { prcss(&left, &right, 1); }
    // Processes `count` samples in place. After a change of the sources, the function's coefficients glide to
    // their new values within `glide` samples, as steps would buzz.
    void prcss(double* left, double* right, int count, long glide = 0);
    void settle();    // ends the glide

private:
    void derive();    // computes the function's coefficients

    bool active = false;
    CoreParm a, b;
    double lastA = -1, lastB = -1;
    const CoreBgfn* function = nullptr;
    CoreBgfn::CoreFext values, now;    // the latest coefficients, and those in use
    bool isNew = false;                // whether `values` has changed since the last sample
    long toGlide = 0;                  // samples until `now` reaches `values`
};
