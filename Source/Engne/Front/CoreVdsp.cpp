#include "CoreVdsp.h"

#include <algorithm>

CoreVdsp::CoreVdsp(CoreSptr<CoreDdst> engine, bool selectable) : engine(std::move(engine))
{
    select(selectable);
}

void CoreVdsp::select(bool newSelectable)
{
    selectable = newSelectable;
    chain = newSelectable ? 0 : CoreDdst::wholeEngine;
}

short CoreVdsp::lastChain()
{
    return static_cast<short>(std::max(engine->getbh(Property::chainCount) - 1, 0));
}

short CoreVdsp::getbh(Property::Small id, const Context* context)
{
    return id == Property::selectedChain ? chain.load() : engine->getbh(id, context, chain);
}

void CoreVdsp::setbh(Property::Small id, short value, const Context* context)
{
    if (id != Property::selectedChain)
        engine->setbh(id, value, context, chain);
    else if (selectable)
        chain = std::clamp(value, short{0}, lastChain());
}

void CoreVdsp::setbb(Property::Flag id, bool value, const Context* context)
{
    if (id == Property::canSelectChain)
        select(value);
    else
        engine->setbb(id, value, context, chain);
}

void CoreVdsp::setbv(Property::Command id, const Context* context)
{
    engine->setbv(id, context, chain);
    if (id == Property::rebuild || id == Property::refresh)
        followChains();
}

// Selects the last chain if clients can select chains, or if it has a multi-chain program. Otherwise selects
// the whole engine.
void CoreVdsp::followChains()
{
    const short last = lastChain();
    const bool lastOne = selectable || engine->getbb(Property::isPlugin, nullptr, last);
    chain = lastOne ? last : CoreDdst::wholeEngine;
}

bool CoreVdsp::getbb(Property::Flag id, const Context* context)
{
    const bool answer = engine->getbb(id, context, chain);
    if (id == Property::runStep)
        placeChains();
    return answer;
}

// Rebuilds the list of chains if the last chain has just loaded a multi-chain program, or another program in
// place of such a program. Applies a new routing document, if there is one.
void CoreVdsp::placeChains()
{
    const short last = lastChain();
    if (engine->getbb(Property::slotLoaded, nullptr, last) &&
        engine->getbb(Property::resetsSlot, nullptr, last))    // always false: no chain has this property
        engine->setbi(Property::loadProgram, 0, nullptr, last);
    if (engine->getbb(Property::wasPlugin, nullptr, last))
        setbv(Property::rebuild);
    if (!engine->getbb(Property::hasRouting))
        return;
    const CoreAnsx document = engine->getbs(Property::routing);
    if (document != CoreButl::sCnull) {
        engine->setbs(Property::routing, document);
        engine->getbb(Property::placeChains);
    }
    engine->setbb(Property::hasRouting, false);
}
