#include "CoreDdsp.h"

// A multi-chain program names a setup of several chains. When the last chain loads such a program, the
// setup's chains replace the other chains:
//
//     before    old chains, last chain
//     after     the setup's chains, last chain
//
// From then on, the last chain is silent, but its controls can still change.
//
// doinc can store a copy of the engine's state inside the multi-chain program's own document. When the new
// chains exist, gtinc reads that copy, to restore these chains. The copy's path in the engine's state is:
//
//     SETUP / SETUPn / SETUP / VELTAPLUGIN / VELTAINCEPTION / SETUP

namespace {

// Finds the chain with the multi-chain program in the state of all chains. Returns the chain's element
// `VELTAPLUGIN` and its `number`, from 1, or null if there is none.
CoreNode* multiChainIn(CoreXml_& state, int& number)
{
    CoreNode* setup = state.getrt() ? state.getrt()->getcd("SETUP") : nullptr;
    number = CoreNode::gtnli(setup, "VELTAPLUGIN", 0);
    return setup && number > 0 ? setup->find({CoreAnsx("SETUP") + number, "SETUP", "VELTAPLUGIN"}) : nullptr;
}

}

bool CoreDdsp::clinc(CoreXml_& state)
{
    int number;
    CoreNode* program = multiChainIn(state, number);
    return program && program->getdc("VELTAINCEPTION");
}

bool CoreDdsp::doinc(CoreXml_& state, CoreXml_& part, int& number)
{
    clinc(state);
    CoreNode* program = multiChainIn(state, number);
    if (!program)
        return false;
    CoreNode& setup = *state.getrt()->getcd("SETUP");
    CoreNode inception("VELTAINCEPTION");
    inception.addcd(setup);
    program->addcd(std::move(inception));
    part.setrt(*setup.getdc(CoreAnsx("SETUP") + number));
    return true;
}

bool CoreDdsp::gtinc(CoreXml_& part, CoreXml_& state)
{
    CoreNode* program = part.getrt() ? part.getrt()->find({"SETUP", "VELTAPLUGIN"}) : nullptr;
    auto inception = program ? program->getdc("VELTAINCEPTION") : std::nullopt;
    if (!inception)
        return false;
    state.setrt(std::move(*inception));
    return true;
}

void CoreDdsp::acppl()
{
    const LongCall call(*this);
    if (count() < 2)
        return;
    CoreXml_ state, part;
    int number;
    state.getfc(CoreDsp_::getck(false, false));
    if (doinc(state, part, number) && number <= count())
        chainAt(number - 1).setbs(Property::saveBank, part.settc());
}

void CoreDdsp::restore(const CoreAnsx& text, bool later, bool rebuild)
{
    const Chunk chunk = getmc(text);
    const bool isMultiChain = chunk.parts >= 2 && chunk.multiChain >= 0;
    if (isMultiChain && rebuild) {
        {
            const LongCall call(*this);
            setc2(chunk, 1, chunk.multiChain, count() - 1, later);
        }
        acpld();
    }
    const LongCall call(*this);
    setc2(chunk, isMultiChain ? chunk.multiChain : -1, 0, 0, later);
}

void CoreDdsp::placeByDocument()
{
    if (!getbb(Property::hasRouting))
        return;
    if (const CoreAnsx document = getbs(Property::routing); document != CoreButl::sCnull) {
        setbs(Property::routing, document);
        remap();
    }
    setbb(Property::hasRouting, false);
}

void CoreDdsp::acpld()
{
    const std::lock_guard alone(rebuilding);
    CoreRtng::Chains next;
    Graph nextGraph;
    bool includes;
    {
        const LongCall call(*this);
        const CoreSptr<CorePrct> last = chains.back()->processor;
        includes = last->getbb(Property::isPlugin);
        if (!includes && count() < 2)
            return;
        if (includes)
            next = include(*last);
        next.push_back(locate(last, static_cast<int>(next.size()), includes, chains.back()->commands));
        last->setbb(Property::wasPlugin, false);
        nextGraph = inOrder(next);
    }
    {
        const Change change(*this, nextGraph);
        std::swap(chains, next);
        take(nextGraph);
        syncSlots->clear();
        syncSlots->setso(chainAt(0).getbb(Property::syncOffset));
    }
    next.clear();    // destroys the old chains, while blocks already play the new ones

    if (!includes)
        return;
    CoreXml_ part, before;
    {
        const LongCall call(*this);
        part.getfc(lastChain().getck(false));
    }
    if (gtinc(part, before))
        restore(before.settc(), false, false);
}

CoreRtng::Chains CoreDdsp::include(CorePrct& chain) const
{
    const CoreAnsx path = chain.getbs(Property::slotSetup, At(chain.getbi(Property::program)));
    CorePrcs::Services shared = services;
    shared.files = std::make_shared<CoreFsys>(pool);
    const ProcessorSetup::Source source{.folder = CoreButl::getpt(path),
                                        .name = CoreButl::getfn(path, true),
                                        .hostRate = chain.getbi(Property::rate)};

    const CoreSptr<CorePrct> first = create(shared, source, 1);
    first->setbh(Property::meterType, chain.getbh(Property::meterType));
    const short wanted = first->getbh(Property::chainsOfSetup);
    const CoreAnsx library = first->getbs(Property::libraryName);

    CoreRtng::Chains included;
    const auto boot = [&](CoreSptr<CorePrct> processor) {
        processor->setbb(Property::hasSkinBody, true);
        included.push_back(locate(std::move(processor), static_cast<int>(included.size())));
        CoreTprc& commands = *included.back()->commands;
        commands.syncr();
        commands.setbb(Property::boot, true);
    };
    boot(first);
    for (int number = 2; number <= wanted; ++number) {
        const CoreSptr<CorePrct> next = create(shared, source, number);
        next->setbs(Property::libraryName,
                    CoreButl::getfn(library, true) + number + CoreButl::getfx(library));
        boot(next);
    }
    for (const auto& each : included)
        each->commands->syncw();
    return included;
}
