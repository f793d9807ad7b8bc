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
    void prcss(double& left, double& right) const { prcss(&left, &right, 1); }
    void prcss(double* left, double* right, int count) const    // processes `count` samples in place
    {
        if (active)
            function->prcss(values, left, right, count);
    }

private:
    void derive();    // computes the function's coefficients

    bool active = false;
    CoreParm a, b;
    double lastA = -1, lastB = -1;
    const CoreBgfn* function = nullptr;
    CoreBgfn::CoreFext values;
};
