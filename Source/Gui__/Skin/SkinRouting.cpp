#include "SkinSections.h"

namespace {

void route(int chain, int number, int control, CoreRout::Routes& routes, int& routeCount)
{
    if (number >= static_cast<int>(routes.size()))
        return;
    routes[number][control] = static_cast<short>(chain - 1);
    routeCount = std::max(routeCount, number + 1);
}

}

void readRoutes(SkinElement control, int index, CoreRout::Routes& routes, int& routeCount)
{
    int number = 0;
    for (const short chain : control.numbersExactly("ROUTING"))
        route(chain, number++, index, routes, routeCount);
}

void readSliderRouting(SkinElement slider, int index, CoreSkel& panel)
{
    CoreRout& routing = *panel.routing;
    readRoutes(slider, index, routing.sliderRoutes, routing.sliderRouteCount);
    for (int number = 0; number < CoreRout::sliderRoutesAtMost; ++number)
        if (const CoreAnsx name = CoreAnsx("ROUTING") + (number + 1); slider.has(name))
            route(slider.number16(name), number, index, routing.sliderRoutes, routing.sliderRouteCount);

    for (int i = 0; i < CoreRout::mixSlavesEach; ++i)
        if (const CoreAnsx name = i == 0 ? "MIXSLAVEALT" : CoreAnsx("MIXSLAVEALT") + (i + 1);
            slider.has(name))
            routing.mixSlaves[index][i] = static_cast<short>(slider.number16(name) - 1);

    routing.alternativeRoute[index] = static_cast<short>(slider.number16("ROUTINGALT") - 1);
    routing.routeGroup[index] = static_cast<short>(slider.number16("ROUTINGGROUP") - 1);
    routing.displacement[index] = slider.number16("ROUTINGDISPLACEMENT");
    routing.alternativeDisplacement[index] = slider.number16("ROUTINGDISPLACEMENTALT");
    routing.broadcast[index] = slider.flag("BROADCAST");
    routing.inputDisplacement[index] = slider.number16("ROUTINGINPUTDISPLACEMENT");
    panel.parameterIndex[index] += routing.inputDisplacement[index];
}
