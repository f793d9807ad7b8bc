#include "CoreRout.h"

#include <algorithm>

namespace {

template <class T>
CoreArrb<T> filled(unsigned count, const T& value)
{
    CoreArrb<T> table(count);
    std::fill(table.begin(), table.end(), value);
    table[-1] = value;
    return table;
}

CoreRout::Routes allToChainZero(int routesAtMost, int controls)
{
    auto routes = filled(routesAtMost, filled<short>(controls, -1));
    routes[0] = filled<short>(controls, 0);
    return routes;
}

}

void CoreRout::init_()
{
    sliderRoutes = allToChainZero(sliderRoutesAtMost, sliders);
    buttonRoutes = allToChainZero(buttonRoutesAtMost, buttons);
    meterRoutes = allToChainZero(meterRoutesAtMost, meters);
    sliderRouteCount = buttonRouteCount = meterRouteCount = 1;

    alternativeRoute = routeGroup = filled<short>(sliders, -1);
    displacement = alternativeDisplacement = inputDisplacement = filled<short>(sliders, 0);
    broadcast = filled(sliders, false);
    mixSlaves = filled(sliders, filled<short>(mixSlavesEach, -1));

    buttonDisplacement = filled<short>(buttons, 0);
    buttonBroadcast = filled(buttons, false);
    meterFollower = filled<short>(meters, -1);
}
