#include "SkinSections.h"

namespace {

void route(int chain, int slot, int control, CoreRout::Slots& routes, int& slotsUsed)
{
    if (slot >= static_cast<int>(routes.size()))
        return;
    routes[slot][control] = static_cast<short>(chain - 1);
    slotsUsed = std::max(slotsUsed, slot + 1);
}

}

void readRoutes(SkinElement control, int index, CoreRout::Slots& routes, int& slotsUsed)
{
    int slot = 0;
    for (const short chain : control.numbersExactly("ROUTING"))
        route(chain, slot++, index, routes, slotsUsed);
}

void readSliderRouting(SkinElement slider, int index, CoreSkel& panel)
{
    CoreRout& routing = *panel.routing;
    readRoutes(slider, index, routing.sliderRoutes, routing.sliderSlots);
    for (int slot = 0; slot < CoreRout::sliderSlotsAtMost; ++slot)
        if (const CoreAnsx name = CoreAnsx("ROUTING") + (slot + 1); slider.has(name))
            route(slider.number16(name), slot, index, routing.sliderRoutes, routing.sliderSlots);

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
