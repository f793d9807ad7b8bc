#include "CoreBfun.h"

#include "Levels.h"

CoreBfun::CoreBfun(const CoreSptr<DataSrce>& sources) : a(-1, 1, sources), b(-1, 1, sources) {}

void CoreBfun::setvl(const CoreAnsx& sourceA, const CoreAnsx& sourceB, const CoreAnsx& functionKey)
{
    active = true;
    a.setsr(sourceA, -1, 1);
    b.setsr(sourceB, -1, 1);
    function = DataBgfn().getgf(functionKey);

    lastA = lastB = -1;    // stays -1 if the source is NaN
    a.moved(lastA);
    b.moved(lastB);
    derive();
}

void CoreBfun::updte()
{
    if (!active)
        return;
    const bool newA = a.moved(lastA), newB = b.moved(lastB);
    if (newA || newB)
        derive();
}

void CoreBfun::derive()
{
    values.a = toUnipolar(lastA);
    values.b = toUnipolar(lastB);
    function->xtfun(values);
}
