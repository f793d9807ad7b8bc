#include "CoreIfmp.h"

#include <numeric>

CoreIfmp::CoreIfmp() : byPosition(count)
{
    for (int i = 0; i < count; ++i)
        byPosition[i].index = positions[i] = i;
}

int CoreIfmp::sliderOf(int hostParameter) const
{
    return hostParameter >= 0 && hostParameter < count ? byPosition[hostParameter].index : hostParameter;
}

int CoreIfmp::hostParameterOf(int slider) const
{
    return slider >= 0 && slider < count ? positions[slider] : slider;
}
