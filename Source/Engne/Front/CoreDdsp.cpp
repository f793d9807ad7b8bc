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
    Graph graph;
    {
        const LongCall call(*this);
        graph = byDocument();
    }
    const Change change(*this);
    take(graph);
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

bool CoreDdsp::getbb(int id, const Context* at, short chain)
{
    constexpr int batch = 226, place = 442;
    if (id == place) {
        remap();
        return true;
    }
    if (id == batch) {
        const LongCall call(*this);
        return CoreDsp_::getbb(id, at, chain);
    }
    const Call call(*this);
    return CoreDsp_::getbb(id, at, chain);
}

double CoreDdsp::getbd(int id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbd(id, at, chain);
}

long CoreDdsp::getbl(int id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbl(id, at, chain);
}

short CoreDdsp::getbh(int id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbh(id, at, chain);
}

int CoreDdsp::getbi(int id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbi(id, at, chain);
}

CoreAnsx CoreDdsp::getbs(int id, const Context* at, short chain)
{
    const Call call(*this);
    return CoreDsp_::getbs(id, at, chain);
}

void CoreDdsp::getab(int id, CoreArrt<bool>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getab(id, table, chain);
}

void CoreDdsp::getad(int id, CoreArrt<double>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getad(id, table, chain);
}

void CoreDdsp::getah(int id, CoreArrt<short>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getah(id, table, chain);
}

void CoreDdsp::getai(int id, CoreArrt<int>& table, short chain)
{
    const Call call(*this);
    CoreDsp_::getai(id, table, chain);
}

// Writing them. Only controls and MIDI never load anything: the host sends them from its audio thread.

void CoreDdsp::setbd(int id, double value, const Context* at, short chain)
{
    const Call call(*this);
    CoreDsp_::setbd(id, value, at, chain);
}

void CoreDdsp::setbi(int id, int value, const Context* at, short chain)
{
    constexpr int midi = 186;
    if (id == midi) {
        const Call call(*this);
        return CoreDsp_::setbi(id, value, at, chain);
    }
    const LongCall call(*this);
    CoreDsp_::setbi(id, value, at, chain);
}

void CoreDdsp::setbb(int id, bool value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbb(id, value, at, chain);
}

void CoreDdsp::setbl(int id, long value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbl(id, value, at, chain);
}

void CoreDdsp::setbh(int id, short value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbh(id, value, at, chain);
}

void CoreDdsp::setbs(int id, const CoreAnsx& value, const Context* at, short chain)
{
    const LongCall call(*this);
    CoreDsp_::setbs(id, value, at, chain);
}

void CoreDdsp::setbv(int id, const Context* at, short chain)
{
    constexpr int suspend = 327, preload = 351, rebuild = 352;
    if (id == rebuild)
        acpld();
    if (id == preload)
        acppl();
    if (id == suspend)
        sspnd();
    {
        const LongCall call(*this);
        CoreDsp_::setbv(id, at, chain);
    }
    if (id == rebuild)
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
