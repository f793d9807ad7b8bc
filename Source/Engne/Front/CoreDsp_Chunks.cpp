#include "CoreDsp_.h"

#include <algorithm>

// The state of an engine is the state of its first chain, with these additions in the element `SETUP`:
//
//     MULTI                  number of chains
//     SETUP2, SETUP3…        states of the other chains: as elements, or as text if they aren't XML
//     VELTAPLUGIN            number of the last chain, if a chain after the first has a multi-chain program
//     META1…, POPUPMENU0…    texts of the engine itself
//     CHUNKIGNORE            the first chain has no state, but others have

namespace {

CoreAnsx numbered(const char* name, int number)
{
    return CoreAnsx(name) + number;
}

// `enclosed` converts a state into an element of another state, and `disclosed` converts it back.
CoreNode enclosed(const CoreAnsx& name, const CoreAnsx& state)
{
    CoreNode element(name, state);
    try {
        CoreXml_ document;
        if (CoreNode* root = document.getfc(state))
            element.getcn() = std::move(root->getcn());
    } catch (const CoreAnsx&) {    // a state that isn't valid XML is stored as text
    }
    return element;
}

CoreAnsx disclosed(const CoreNode& element)
{
    if (element.leaf_())
        return element.getvl().Trim();
    CoreXml_ document;
    document.setrt(element);
    return document.settc();
}

constexpr const char* ignored = "CHUNKIGNORE";

bool isEmpty(const CoreAnsx& state)
{
    return state == "" || state == CorePrcs::sCemptyxml;
}

}

CoreAnsx CoreDsp_::getck(bool lazy, bool withoutMenus)
{
    std::vector<CoreAnsx> states;
    for (const auto& chain : chains)
        states.push_back(chain->processor->getck(lazy));
    const CoreAnsx& first = states[0];
    if (std::ranges::all_of(states, isEmpty))
        return first;

    CoreXml_ document;
    if (isEmpty(first)) {
        document.bldrt("SETUP");
        CoreNode::stlf_(*document.getrt()->getcd(), ignored, 1);
    } else if (!document.getfc(first)) {
        return first;
    }
    CoreNode& setup = document.getrt()->make({"SETUP"});
    const auto put = [&](const CoreNode& element) { setup.prplc({element.gettx()}, element, true); };

    put(CoreNode("MULTI", count()));
    std::unique_lock hold(texts.lock);
    const auto [meta, menus] = std::pair(texts.meta, texts.menus);
    hold.unlock();
    for (int i = 0; i < std::ssize(menus) && !withoutMenus; ++i)
        if (menus[i] != "0")
            put(CoreNode(numbered("POPUPMENU", i), menus[i]));

    bool includes = false;
    for (int i = 1; i < count(); ++i) {
        put(enclosed(numbered("SETUP", i + 1), states[i]));
        includes = chainAt(i).getbb(Property::isPlugin) || includes;
    }
    if (includes)
        put(CoreNode("VELTAPLUGIN", count()));
    for (int i = 0; i < std::ssize(meta); ++i)
        if (meta[i] != "0")
            put(CoreNode(numbered("META", i + 1), meta[i]));
    return document.settc();
}

CoreDsp_::Chunk CoreDsp_::getmc(const CoreAnsx& text)
{
    Chunk chunk{.text = text};
    if (text.Trim() == "" || text.Trim() == CorePrcs::sCemptyxml)
        return chunk;
    chunk.parts = 1;
    try {
        chunk.document.getfc(text);
    } catch (const CoreAnsx&) {    // malformed text: the first chain logs an error when it reads the text
        return chunk;
    }
    const CoreNode* setup = chunk.setup();
    if (!setup)
        return chunk;
    chunk.parts = CoreNode::gtnli(setup, "MULTI", 1);
    chunk.multiChain = CoreNode::gtnli(setup, "VELTAPLUGIN", 0) - 1;

    std::lock_guard hold(texts.lock);
    for (int i = 0; i < std::ssize(texts.meta); ++i)
        texts.meta[i] = CoreNode::gtnls(setup, numbered("META", i + 1), "0");
    for (int i = 0; i < std::ssize(texts.menus); ++i)
        if (const CoreAnsx key = numbered("POPUPMENU", i); setup->exslc(key))
            texts.setMenu(i, setup->getls(key));
    return chunk;
}

const CoreNode* CoreDsp_::Chunk::setup() const
{
    const CoreNode* root = document.getrt();
    return root ? root->getcd("SETUP") : nullptr;
}

void CoreDsp_::setc2(const Chunk& chunk, int most, int firstPart, int firstChain, bool later)
{
    int parts = std::min(most >= 0 ? std::min(most, chunk.parts) : chunk.parts, count());
    if (parts < 1)
        parts = count();

    // By default, the first `parts` chains get `sCemptyxml`. The others get an empty text, which leaves a
    // chain as it is.
    std::vector<CoreAnsx> states(count());
    std::fill_n(states.begin(), parts, CorePrcs::sCemptyxml);
    const CoreNode* setup = chunk.setup();
    for (int i = 0; i < parts && firstChain + i < count(); ++i) {
        const int part = firstPart + i;
        const CoreNode* inside = setup ? setup->getcd(numbered("SETUP", part + 1)) : nullptr;
        if (part == 0)
            states[firstChain + i] =
                chunk.parts > 1 && setup->exslc(ignored) ? CoreAnsx(CorePrcs::sCemptyxml) : chunk.text;
        else if (inside)
            states[firstChain + i] = disclosed(*inside);
    }

    const bool isPart = chunk.text.Trim() != CorePrcs::sCemptyxml;
    if (turnsWanted() < 2) {
        auto state = states.begin();
        together([&](CoreTprc& commands) { commands.setck(*state++, later, isPart); });
    } else {
        for (int i = 0; i < count(); ++i)
            if (states[i] != "")
                chainAt(i).setck(states[i], later, isPart);
    }
    for (int i = count(); i-- > 0;)
        chainAt(i).setbv(Property::updateProgram);
}
