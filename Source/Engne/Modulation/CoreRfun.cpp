#include "CoreRfun.h"

#include "Levels.h"

#include <limits>

CoreRfun::CoreRfun(const CoreAnsx& name, const CoreSptr<DataSrce>& sources)
    : a(-1, 1, sources), b(-1, 1, sources), output(sources->getsc(name))
{
}

void CoreRfun::setvl(const CoreAnsx& sourceA, const CoreAnsx& sourceB, const CoreAnsx& c, const CoreAnsx& d,
                     const CoreAnsx& functionKey, int rate, bool unbounded)
{
    active = true;
    a.setsr(sourceA, -1, 1);
    b.setsr(sourceB, -1, 1);
    rawNames[0] = c;
    rawNames[1] = d;
    function = DataRgfn().getgf(functionKey);
    inputs = {.unbounded = unbounded};
    setrt(rate);
}

void CoreRfun::setrt(int rate)
{
    inputs.rate = rate;
    lastFirst = std::numeric_limits<double>::quiet_NaN();    // makes the next update compute the result again
}

void CoreRfun::chckv()
{
    if (inputs.c.empty() || inputs.d.empty())
        active = false;
}

void CoreRfun::updte()
{
    if (!active || inputs.c.empty())
        return;
    if (function->issgc() && inputs.c[0] == lastFirst)
        return;
    inputs.a = toUnipolar(a.getvl());
    inputs.b = toUnipolar(b.getvl());
    lastFirst = inputs.c[0];
    output->setvl(toBipolar(function->xtfun(inputs)));
}
