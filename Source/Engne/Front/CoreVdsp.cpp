#include "CoreVdsp.h"

#include <algorithm>

CoreVdsp::CoreVdsp(CoreSptr<CoreDdst> engine, bool selectable) : engine(std::move(engine))
{
    select(selectable);
}

void CoreVdsp::select(bool newSelectable)
{
    selectable = newSelectable;
    chain = newSelectable ? 0 : CoreDdst::whole;
}

short CoreVdsp::lastChain()
{
    return static_cast<short>(std::max(engine->getbh(306) - 1, 0));
}

short CoreVdsp::getbh(int id, const Context* context)
{
    return id == 305 ? chain.load() : engine->getbh(id, context, chain);
}

void CoreVdsp::setbh(int id, short value, const Context* context)
{
    if (id != 305)
        engine->setbh(id, value, context, chain);
    else if (selectable)
        chain = std::clamp(value, short{0}, lastChain());
}

void CoreVdsp::setbb(int id, bool value, const Context* context)
{
    if (id == 443)
        select(value);
    else
        engine->setbb(id, value, context, chain);
}

void CoreVdsp::setbv(int id, const Context* context)
{
    engine->setbv(id, context, chain);
    if (id == 352 || id == 315)    // the list of chains may have changed
        chain = lastChain();
}

bool CoreVdsp::getbb(int id, const Context* context)
{
    const bool answer = engine->getbb(id, context, chain);
    if (id == 226)
        placeChains();
    return answer;
}

// A program of the last chain may bring chains along, or a document that says where chains stand.
void CoreVdsp::placeChains()
{
    const short last = lastChain();
    if (engine->getbb(374, nullptr, last) && engine->getbb(375, nullptr, last))
        engine->setbi(88, 0, nullptr, last);
    if (engine->getbb(309, nullptr, last))
        setbv(352);
    if (!engine->getbb(440))
        return;
    const CoreAnsx document = engine->getbs(440);
    if (document != CoreButl::sCnull) {
        engine->setbs(440, document);
        engine->getbb(442);    // places them
    }
    engine->setbb(440, false);
}
