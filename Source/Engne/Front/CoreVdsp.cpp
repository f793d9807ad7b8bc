#include "CoreVdsp.h"

#include <algorithm>

namespace {

constexpr int batch = 226, selectedChain = 305, chainCount = 306, hasPlayedPlugin = 309;
constexpr int refresh = 315, rebuild = 352, routing = 440, place = 442, canSelect = 443;

}    // namespace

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
    return static_cast<short>(std::max(engine->getbh(chainCount) - 1, 0));
}

short CoreVdsp::getbh(int id, const Context* context)
{
    return id == selectedChain ? chain.load() : engine->getbh(id, context, chain);
}

void CoreVdsp::setbh(int id, short value, const Context* context)
{
    if (id != selectedChain)
        engine->setbh(id, value, context, chain);
    else if (selectable)
        chain = std::clamp(value, short{0}, lastChain());
}

void CoreVdsp::setbb(int id, bool value, const Context* context)
{
    if (id == canSelect)
        select(value);
    else
        engine->setbb(id, value, context, chain);
}

void CoreVdsp::setbv(int id, const Context* context)
{
    engine->setbv(id, context, chain);
    if (id == rebuild || id == refresh)    // the list of chains may have changed
        chain = lastChain();
}

bool CoreVdsp::getbb(int id, const Context* context)
{
    const bool answer = engine->getbb(id, context, chain);
    if (id == batch)
        placeChains();
    return answer;
}

// A program of the last chain may bring chains along, or a document that says where chains stand.
void CoreVdsp::placeChains()
{
    const short last = lastChain();
    if (engine->getbb(374, nullptr, last) && engine->getbb(375, nullptr, last))
        engine->setbi(88, 0, nullptr, last);
    if (engine->getbb(hasPlayedPlugin, nullptr, last))
        setbv(rebuild);
    if (!engine->getbb(routing))
        return;
    const CoreAnsx document = engine->getbs(routing);
    if (document != CoreButl::sCnull) {
        engine->setbs(routing, document);
        engine->getbb(place);
    }
    engine->setbb(routing, false);
}
