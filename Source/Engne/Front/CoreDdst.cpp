#include "CoreDdst.h"

namespace {

template <class Row>
Row at(Row row, bool doubles, long first)
{
    constexpr bool constant = std::is_const_v<std::remove_pointer_t<Row>>;
    using Byte = std::conditional_t<constant, const char, char>;
    return row ? static_cast<Byte*>(row) + first * (doubles ? sizeof(double) : sizeof(float)) : nullptr;
}

}

CoreDdst::CoreDdst(const CorePrcs::Services& services, const ProcessorSetup::Source& source,
                   bool libraryWithoutCache, CoreSptr<EngineLink> link)
    : CoreDdsp(services, source, libraryWithoutCache),
      link(link ? std::move(link) : std::make_shared<EngineLink>(services.pool))
{
}

void CoreDdst::prcss(const HostBlock& host, short hostChannels)
{
    if (beingReplaced)
        return host.outputs.silence(host.frames);
    if (!iscst())
        return CoreDdsp::prcss(host, hostChannels);

    const auto& [inputs, channels, doubles, firstIn] = host.inputs;
    EngineLink::Block block{.frames = CoreButl::toint(host.frames),
                            .doubles = doubles,
                            .level = host.level,
                            .tempo = host.tempo,
                            .channels = static_cast<short>(channels),
                            .hostChannels = hostChannels,
                            .replacing = host.outputs.replacing};
    for (size_t i = 0; i < inputs.size(); ++i)
        block.inputs[i] = at(inputs[i], doubles, firstIn);
    for (size_t i = 0; i < host.outputs.rows.size(); ++i)
        block.outputs[i] = at(host.outputs.rows[i], doubles, host.outputs.first);
    link->prcss(block);
}

bool CoreDdst::getbb(Property::Flag id, const Context* context, short chain)
{
    return iscst() ? link->getbb(id, context, chain) : CoreDdsp::getbb(id, context, chain);
}

double CoreDdst::getbd(Property::Number id, const Context* context, short chain)
{
    return iscst() ? link->getbd(id, context, chain) : CoreDdsp::getbd(id, context, chain);
}

double CoreDdst::positionOf(const Context& control, short chain, double unanswered)
{
    return iscst() ? link->getbd(Property::position, &control, chain, unanswered)
                   : CoreDdsp::getbd(Property::position, &control, chain);
}

long CoreDdst::getbl(Property::Large id, const Context* context, short chain)
{
    return iscst() ? link->getbl(id, context, chain) : CoreDdsp::getbl(id, context, chain);
}

short CoreDdst::getbh(Property::Small id, const Context* context, short chain)
{
    return iscst() ? link->getbh(id, context, chain) : CoreDdsp::getbh(id, context, chain);
}

int CoreDdst::getbi(Property::Whole id, const Context* context, short chain)
{
    return iscst() ? link->getbi(id, context, chain) : CoreDdsp::getbi(id, context, chain);
}

CoreAnsx CoreDdst::getbs(Property::Text id, const Context* context, short chain)
{
    return iscst() ? link->getbs(id, context, chain) : CoreDdsp::getbs(id, context, chain);
}

void CoreDdst::setbb(Property::Flag id, bool value, const Context* context, short chain)
{
    iscst() ? link->setbb(id, value, context, chain) : CoreDdsp::setbb(id, value, context, chain);
}

void CoreDdst::setbd(Property::Number id, double value, const Context* context, short chain)
{
    iscst() ? link->setbd(id, value, context, chain) : CoreDdsp::setbd(id, value, context, chain);
}

void CoreDdst::setbl(Property::Large id, long value, const Context* context, short chain)
{
    iscst() ? link->setbl(id, value, context, chain) : CoreDdsp::setbl(id, value, context, chain);
}

void CoreDdst::setbh(Property::Small id, short value, const Context* context, short chain)
{
    iscst() ? link->setbh(id, value, context, chain) : CoreDdsp::setbh(id, value, context, chain);
}

void CoreDdst::setbi(Property::Whole id, int value, const Context* context, short chain)
{
    iscst() ? link->setbi(id, value, context, chain) : CoreDdsp::setbi(id, value, context, chain);
}

void CoreDdst::setbs(Property::Text id, const CoreAnsx& value, const Context* context, short chain)
{
    iscst() ? link->setbs(id, value, context, chain) : CoreDdsp::setbs(id, value, context, chain);
}

void CoreDdst::setbv(Property::Command id, const Context* context, short chain)
{
    iscst() ? link->setbv(id, context, chain) : CoreDdsp::setbv(id, context, chain);
}

void CoreDdst::getab(Property::Flag id, CoreArrt<bool>& table, short chain)
{
    iscst() ? link->getab(id, table, chain) : CoreDdsp::getab(id, table, chain);
}

void CoreDdst::getad(Property::Number id, CoreArrt<double>& table, short chain)
{
    iscst() ? link->getad(id, table, chain) : CoreDdsp::getad(id, table, chain);
}

void CoreDdst::getah(Property::Small id, CoreArrt<short>& table, short chain)
{
    iscst() ? link->getah(id, table, chain) : CoreDdsp::getah(id, table, chain);
}

void CoreDdst::getai(Property::Whole id, CoreArrt<int>& table, short chain)
{
    iscst() ? link->getai(id, table, chain) : CoreDdsp::getai(id, table, chain);
}

CoreAnsx CoreDdst::getck(bool lazy, bool withoutMenus)
{
    return iscst() ? link->getck(lazy) : CoreDdsp::getck(lazy, withoutMenus);
}

void CoreDdst::setck(const CoreAnsx& text, bool later)
{
    iscst() ? link->setck(text, later) : CoreDdsp::setck(text, later);
}
