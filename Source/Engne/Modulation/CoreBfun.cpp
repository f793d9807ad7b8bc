#include "CoreBfun.h"

#include "Levels.h"

#include <utility>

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
    settle();
}

void CoreBfun::updte()
{
    if (!active)
        return;
    const bool newA = a.moved(lastA), newB = b.moved(lastB);
    if (newA || newB)
        derive();
}

void CoreBfun::prcss(double* left, double* right, int count, long glide)
{
    if (!active)
        return;
    if (std::exchange(isNew, false))
        toGlide = glide;
    for (; count > 0 && toGlide > 0; --count, --toGlide) {
        const double share = 1.0 / static_cast<double>(toGlide);
        now.c1 += (values.c1 - now.c1) * share;
        now.c2 += (values.c2 - now.c2) * share;
        now.c3 += (values.c3 - now.c3) * share;
        now.c4 += (values.c4 - now.c4) * share;
        function->prcss(now, left++, right++, 1);
    }
    if (toGlide == 0)
        now = values;
    function->prcss(now, left, right, count);
}

void CoreBfun::settle()
{
    isNew = false;
    toGlide = 0;
    now = values;
}

void CoreBfun::derive()
{
    values.a = toUnipolar(lastA);
    values.b = toUnipolar(lastB);
    function->xtfun(values);
    isNew = true;
}
