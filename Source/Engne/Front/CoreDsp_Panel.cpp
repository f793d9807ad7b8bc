#include "CoreDsp_Properties.h"
#include "CoreRout.h"

// A slider of the panel can set controls in several chains. The slider has numbered routes, and the skin
// names a chain for each route. For route 0, the skin can also name an alternative chain. This chain is used
// instead while the program of the usual chain doesn't use the slider.

bool CoreDsp_::uses(int chain, int control) const
{
    return chainAt(chain).getbb(Property::controlIsUsed, At(control));
}

bool CoreDsp_::rtnga(int route, int slider) const
{
    const int first = routing->sliderRoutes[0][slider];
    return route == 0 && routing->alternativeRoute[slider] >= 0 && holds(first) &&
           !uses(first, slider + routing->displacement[slider]);
}

int CoreDsp_::rtngg(int route, int slider, bool group) const
{
    int chain = routing->sliderRoutes[route][slider];
    if (group && routing->routeGroup[slider] >= 0)
        chain = routing->routeGroup[slider];
    else if (rtnga(route, slider))
        chain = routing->alternativeRoute[slider];
    return holds(chain) ? chain : -1;
}

void CoreDsp_::rtngf(int route, int slider, double value) const
{
    if (rtnga(route, slider))
        chainAt(routing->sliderRoutes[route][slider])
            .setbd(Property::forcedPosition, value, At(slider + routing->displacement[slider]));
}

int CoreDsp_::displ(int chain, int slider) const
{
    const int usual = routing->displacement[slider], alternative = routing->alternativeDisplacement[slider];
    return alternative == 0 || uses(chain, slider + usual) ? usual : alternative;
}

// Sliders

CoreDsp_::Context CoreDsp_::Properties::inChain(Engine& e, int chain, const Context& slider)
{
    return {slider.index + e.displ(chain, slider.index), slider.subindex};
}

double CoreDsp_::Properties::readSlider(Engine& e, Property::Number id, const Context& at)
{
    const int chain = e.rtngg(0, at.index, false);
    if (chain < 0)
        return 0;
    const Context there = inChain(e, chain, at);
    const double value = e.chainAt(chain).getbd(id, &there);
    e.rtngf(0, at.index, value);
    return value;
}

void CoreDsp_::Properties::writeSlider(Engine& e, Property::Number id, double value, const Context& at)
{
    const CoreRout& skin = *e.routing;
    const int slider = at.index;
    if (skin.broadcast[slider]) {
        const Context there = inChain(e, 0, at);
        return toAll(e, id, value, &there);
    }

    for (int route = 0; route < skin.sliderRouteCount; ++route) {
        const int chain = e.rtngg(route, slider, false);
        if (chain < 0)
            continue;
        const Context there = inChain(e, chain, at);
        if (id == Property::position && e.chainAt(chain).getbd(Property::positionInUse, &there) != value)
            e.ntfmx();
        e.chainAt(chain).setbd(id, value, &there);
    }

    for (int i = 0; i < CoreRout::mixSlavesEach; ++i) {
        const int slave = skin.mixSlaves[slider][i];
        if (slave < 0 || !e.rtnga(0, slave))
            continue;
        for (int route = 1; route < skin.sliderRouteCount; ++route)
            if (const int chain = e.rtngg(route, slave, false); chain >= 0) {
                e.chainAt(chain).setbd(id, value, At(slave + e.displ(chain, slave)));
            }
    }
}

bool CoreDsp_::Properties::isSliderUsed(Engine& e, Property::Flag, const Context& at)
{
    const int chain = e.rtngg(0, at.index, false);
    return chain >= 0 && e.uses(chain, at.index + e.displ(chain, at.index));
}

short CoreDsp_::Properties::sliderState(Engine& e, Property::Small id, const Context& at)
{
    const int chain = e.rtngg(0, at.index, true);
    if (chain < 0)
        return 0;
    const Context there = inChain(e, chain, at);
    return e.chainAt(chain).getbh(id, &there);
}

// Returns the text from the last chain that the skin names for the slider.
CoreAnsx CoreDsp_::Properties::sliderText(Engine& e, Property::Text id, const Context& at)
{
    const CoreRout& skin = *e.routing;
    int route = skin.sliderRouteCount - 1;
    while (route > 0 && skin.sliderRoutes[route][at.index] < 0)
        --route;
    const int chain = e.nearest(skin.sliderRoutes[route][at.index]);
    const Context there = inChain(e, chain, at);
    return e.chainAt(chain).getbs(id, &there);
}

bool CoreDsp_::Properties::hasMoved(Engine& e, int slider, int chain)
{
    const At there(slider + e.displ(chain, slider));
    return e.chainAt(chain).getbd(Property::positionInUse, there) !=
           e.chainAt(chain).getbd(Property::reported, there);
}

// Meters

double CoreDsp_::Properties::meterLevel(Engine& e, Property::Number id, const Context& at)
{
    int chain = e.routing->meterRoutes[0][at.index];
    if (chain < 0) {
        const bool ofOutput = at.index == 2 || at.index == 3;
        chain = ofOutput ? e.count() - 1 : 0;
    }
    return e.holds(chain) ? e.chainAt(chain).getbd(id, &at) : 0;
}

double CoreDsp_::Properties::followerLevel(Engine& e, Property::Number id, const Context& at)
{
    constexpr int levelMeters = 4;    // number of meters for input and output, which come first
    const CoreRout& skin = *e.routing;
    const int meter = at.index + levelMeters;
    double level = CoreButl::dCdbmin;
    for (int route = 0; route < skin.meterRouteCount; ++route)
        if (const int chain = skin.meterRoutes[route][meter]; e.holds(chain))
            level = std::max(level, e.chainAt(chain).getbd(id, At(at.index, skin.meterFollower[meter])));
    return level;
}

// Buttons

bool CoreDsp_::Properties::buttonState(Engine& e, Property::Flag id, const Context& at)
{
    const Context there{at.index + e.routing->buttonDisplacement[at.index], at.subindex};
    return e.chainAt(e.nearest(e.routing->buttonRoutes[0][at.index])).getbb(id, &there);
}

int CoreDsp_::Properties::buttonProgram(Engine& e, Property::Whole id, const Context* at)
{
    const int chain = at ? e.nearest(e.routing->buttonRoutes[0][at->index]) : 0;
    return e.chainAt(chain).getbi(id, at);
}

void CoreDsp_::Properties::pressButton(Engine& e, Property::Whole id, int button, const Context* at)
{
    const CoreRout& skin = *e.routing;
    for (int route = 0; route < skin.buttonRouteCount; ++route)
        if (const int chain = skin.buttonRoutes[route][button]; e.holds(chain))
            e.chainAt(chain).setbi(id, button + skin.buttonDisplacement[button], at);
}

// Writes the name or the value of a variable to one or more chains. The skin can add an offset to the value,
// which can differ between chains.
void CoreDsp_::Properties::writeVariable(Engine& e, Property::Text id, const CoreAnsx& text,
                                         const Context* at)
{
    if (!at)
        return toAll(e, id, text, nullptr);
    const CoreRout& skin = *e.routing;
    const int button = at->index, displacement = skin.buttonDisplacement[button];
    const auto displaced = [&](int distance) {
        return id == Property::variableValue ? CoreAnsx(text.ToInt() + distance) : text;
    };
    if (skin.buttonBroadcast[button]) {
        int distance = 0;
        for (const auto& chain : e.chains)
            chain->processor->setbs(id, displaced(distance += displacement));
        return;
    }
    for (int route = 0; route < skin.buttonRouteCount; ++route)
        if (const int chain = skin.buttonRoutes[route][button]; e.holds(chain))
            e.chainAt(chain).setbs(id, displaced(displacement));
}
