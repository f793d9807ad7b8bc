#pragma once

#include "CoreBgfn.h"
#include "CoreParm.h"

// A blender of a program: a stereo function whose two controls follow sources. It takes no lock: the thread
// that processes the block also updates it, and a program loads while no block runs.
class CoreBfun {
public:
    explicit CoreBfun(const CoreSptr<DataSrce>& sources);

    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& functionKey);
    void setvl() { active = false; }
    bool isact() const { return active; }

    void updte();    // once a period
    void prcss(double& left, double& right) const { prcss(&left, &right, 1); }
    void prcss(double* left, double* right, int count) const    // a row of pairs, faster
    {
        if (active)
            function->prcss(values, left, right, count);
    }

private:
    void derive();    // the function's coefficients

    bool active = false;
    CoreParm a, b;
    double lastA = -1, lastB = -1;
    const CoreBgfn* function = nullptr;
    CoreBgfn::CoreFext values;
};
