#include "CoreDsp_.h"
#include "CoreRout.h"

// Which chain a slider of the panel leads to. The skin names one for each slot of the slider; the first
// slot's has an alternative for when the program there has no use for the slider.

bool CoreDsp_::uses(int chain, int control) const
{
    return chainAt(chain).getbb(Property::controlIsUsed, At(control));
}

bool CoreDsp_::rtnga(int slot, int slider) const
{
    const int first = routing->sliderRoutes[0][slider];
    return slot == 0 && routing->alternativeRoute[slider] >= 0 && holds(first) &&
           !uses(first, slider + routing->displacement[slider]);
}

int CoreDsp_::rtngg(int slot, int slider, bool group) const
{
    int chain = routing->sliderRoutes[slot][slider];
    if (group && routing->routeGroup[slider] >= 0)
        chain = routing->routeGroup[slider];
    else if (rtnga(slot, slider))
        chain = routing->alternativeRoute[slider];
    return holds(chain) ? chain : -1;
}

void CoreDsp_::rtngf(int slot, int slider, double value) const
{
    if (rtnga(slot, slider))
        chainAt(routing->sliderRoutes[slot][slider])
            .setbd(Property::forcedPosition, value, At(slider + routing->displacement[slider]));
}

int CoreDsp_::displ(int chain, int slider) const
{
    const int usual = routing->displacement[slider], alternative = routing->alternativeDisplacement[slider];
    return alternative == 0 || uses(chain, slider + usual) ? usual : alternative;
}
