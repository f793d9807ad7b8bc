#include "CoreDdsp.h"

CoreDdsp::CoreDdsp(const CorePrcs::Services& services, const ProcessorSetup::Source& source,
                   bool libraryWithoutCache)
    : CoreDsp_(services, source, libraryWithoutCache), services(services)
{
}

// The chains

CoreSptr<CorePrct> CoreDdsp::set__(const CorePrcs::Services& chainServices,
                                   const ProcessorSetup::Source& source, bool libraryWithoutCache)
{
    const std::lock_guard alone(rebuilding);
    auto chain = locate(create(chainServices, source, count() + 1, libraryWithoutCache), count());
    const Change change(*this);
    chains.push_back(std::move(chain));
    Graph next = inOrder(chains);
    take(next);
    return chains.back()->processor;
}

void CoreDdsp::remap()
{
    const std::lock_guard alone(rebuilding);
    Graph next;
    {
        const LongCall call(*this);
        next = byDocument();
    }
    const Change change(*this, next);
    take(next);
}

BootState::Step CoreDdsp::boots(bool all)
{
    const LongCall call(*this);
    return CoreDsp_::boots(all);
}

void CoreDdsp::setmt(short mode, bool force)
{
    const Call call(*this);
    CoreDsp_::setmt(mode, force);
}

void CoreDdsp::setrt(CoreSptr<const CoreRout> skin)
{
    const Change change(*this);
    CoreDsp_::setrt(std::move(skin));
}

void CoreDdsp::prcss(const HostBlock& host, short hostChannels)
{
    const Call call(*this);
    CoreDsp_::prcss(host, hostChannels);
}

// Reading properties

bool CoreDdsp::getbb(Property::Flag id, const Context* at, short chain)
{
    if (id == Property::placeChains) {
        remap();
        return true;
    }
    if (id == Property::runStep) {
        const LongCall call(*this);
        return CoreDsp_::getbb(id, at, chain);
    }
    const Call call(*this);
    return CoreDsp_::getbb(id, at, chain);
}

double CoreDdsp::getbd(Property::Number id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbd(id, at, chain);
}

long CoreDdsp::getbl(Property::Large id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbl(id, at, chain);
}

short CoreDdsp::getbh(Property::Small id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbh(id, at, chain);
}

int CoreDdsp::getbi(Property::Whole id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbi(id, at, chain);
}

CoreAnsx CoreDdsp::getbs(Property::Text id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbs(id, at, chain);
}

void CoreDdsp::getab(Property::Flag id, CoreArrt<bool>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getab(id, table, chain);
}

void CoreDdsp::getad(Property::Number id, CoreArrt<double>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getad(id, table, chain);
}

void CoreDdsp::getah(Property::Small id, CoreArrt<short>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getah(id, table, chain);
}

void CoreDdsp::getai(Property::Whole id, CoreArrt<int>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getai(id, table, chain);
}

// Writing them. Only controls and MIDI never load anything: the host sends them from its audio thread.

void CoreDdsp::setbd(Property::Number id, double value, const Context* at, short chain)
{
    const Call call(*this);
    CoreDsp_::setbd(id, value, at, chain);
}

void CoreDdsp::setbi(Property::Whole id, int value, const Context* at, short chain)
{
    if (id == Property::midiMessage) {
        const Call call(*this);
        return CoreDsp_::setbi(id, value, at, chain);
    }
    const LongCall call(*this);
    CoreDsp_::setbi(id, value, at, chain);
}

void CoreDdsp::setbb(Property::Flag id, bool value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbb(id, value, at, chain);
}

void CoreDdsp::setbl(Property::Large id, long value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbl(id, value, at, chain);
}

void CoreDdsp::setbh(Property::Small id, short value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbh(id, value, at, chain);
}

void CoreDdsp::setbs(Property::Text id, const CoreAnsx& value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbs(id, value, at, chain);
}

void CoreDdsp::setbv(Property::Command id, const Context* at, short chain)
{
    if (id == Property::rebuild)
        acpld();
    if (id == Property::keepStateForRebuild)
        acppl();
    if (id == Property::suspend)
        sspnd();
    {
        const LongCall call(*this);
        CoreDsp_::setbv(id, at, chain);
    }
    if (id == Property::rebuild)
        placeByDocument();
}

// The state

CoreAnsx CoreDdsp::getck(bool lazy, bool withoutMenus)
{
    const LongCall call(*this);
    return CoreDsp_::getck(lazy, withoutMenus);
}

void CoreDdsp::setck(const CoreAnsx& text, bool later)
{
    restore(text, later, true);
    placeByDocument();
}
