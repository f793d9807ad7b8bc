/*
 * Computes a function of two inputs into an output source, and skips the work while neither input
 * has changed.
 */
#include "CoreFun_.h"

#include <limits>

CoreFun_::CoreFun_(const CoreAnsx& name, const CoreSptr<DataSrce>& sources)
    : a(-1, 1, sources), b(-1, 1, sources), output(sources->getsc(name))
{
    setvl("", "", "", false);
}

void CoreFun_::setvl(const CoreAnsx& sourceA, const CoreAnsx& sourceB, const CoreAnsx& functionKey,
                     bool newUnbounded)
{
    setia(sourceA);
    setib(sourceB);
    setfn(functionKey);
    unbounded = newUnbounded;
}

void CoreFun_::setfn(const CoreAnsx& key)
{
    function = DataGfun().getgf(1, key);
    // NaN equals nothing, itself included, so the next updte can't return early and computes with
    // the new function even if both inputs stand still.
    lastA = lastB = std::numeric_limits<double>::quiet_NaN();
}

void CoreFun_::updte()
{
    const double nowA = a.getvl(), nowB = b.getvl();
    if (nowA == lastA && nowB == lastB)
        return;
    output->setvl(function->xtfun(nowA, nowB, nullptr, unbounded));
    lastA = nowA;
    lastB = nowB;
}
