#include "CoreDsp_.h"

#include "CoreRout.h"
#include "EngineLink.h"
#include "NoValue.h"

#include <algorithm>
#include <map>

CoreDsp_::CoreDsp_(const CorePrcs::Services& services, const ProcessorSetup::Source& source,
                   bool libraryWithoutCache)
    : pool(services.pool), syncSlots(std::make_shared<CoreVcsy>(pool, 32)),
      routing(std::make_shared<CoreRout>())
{
    chains.push_back(locate(create(services, source, 1, libraryWithoutCache), 0));
    graph = inOrder(chains);
    syncSlots->setso(chainAt(0).getbb(Property::syncOffset));
    models = makeModels();
    texts.meta.fill("0");
    texts.menus.fill("0");
}

CoreDsp_::~CoreDsp_() = default;

// The code of neural models runs on the server that the setup names. Without a server, the code runs in this
// process, but only if its signature matches a key of the setup.
std::unique_ptr<CoreDlex> CoreDsp_::makeModels() const
{
    CorePrcs& first = chainAt(0);
    const CoreAnsx archive = first.getbs(Property::modelArchive);
    if (!hasValue(archive))
        return std::make_unique<CoreDlex>("", 0, 0, nullptr);

    CoreXml_ setup;
    const CoreNode* root = setup.getff(first.getbs(Property::setupFile));
    const CoreNode* master = root ? root->getcd("MASTER") : nullptr;
    CoreSptr<EngineLink> link;
    if (const CoreAnsx address = first.getbs(Property::moduleServer); hasValue(address)) {
        link = std::make_shared<EngineLink>(pool);
        if (!link->strtc(address, first.getbs(Property::moduleServerPort).ToInt(), true))
            link.reset();
    }
    return std::make_unique<CoreDlex>(
        archive, first.getbi(Property::modelThreshold), first.getbi(Property::modelPeriod),
        std::make_shared<CoreDlmg>(master ? master->getls("MODULEKEYS") : "", link));
}

void CoreDsp_::prcss(const HostBlock& host, short hostChannels)
{
    if (models->isvld() && graph->plays())
        models->prcss(host);
    graph->prcsg(host, hostChannels);
}

CoreSptr<CorePrct> CoreDsp_::create(CorePrcs::Services services, ProcessorSetup::Source source, int number,
                                    bool libraryWithoutCache) const
{
    services.syncSlots = syncSlots;
    source.chain = number;
    return std::make_shared<CorePrct>(std::move(services), source, libraryWithoutCache);
}

std::unique_ptr<CoreDsp_::Location> CoreDsp_::locate(CoreSptr<CorePrct> processor, int index, bool includes,
                                                     CoreSptr<CoreTprc> commands)
{
    processor->setbh(Property::chainNumber, static_cast<short>(index + 1));
    auto chain = std::make_unique<Location>();
    chain->commands = commands ? std::move(commands) : std::make_shared<CoreTprc>(*processor);
    chain->mixes = processor->getbb(Property::mixes);
    chain->includes = includes;
    chain->processor = std::move(processor);
    return chain;
}

// The graph

CoreDsp_::Graph CoreDsp_::inOrder(const CoreRtng::Chains& newChains) const
{
    auto next = std::make_unique<CoreRtng>(pool, chains, graph ? graph->blocks() : 0);
    for (int i = 0; i < std::ssize(newChains); ++i) {
        CorePrct& processor = *newChains[i]->processor;
        if (const bool hasDocument = processor.getbb(Property::hasRouting); !hasDocument)
            next->map__(processor, placementOf(*newChains[i], i));
    }
    next->optmz();
    return next;
}

CoreDsp_::Graph CoreDsp_::byDocument() const
{
    std::map<short, const Location*> placed;    // chains by their cell numbers in the routing document
    for (const auto& chain : chains)
        if (const short cell = chain->processor->getbh(Property::cell); cell >= 0)
            placed[cell] = chain.get();
    if (chainAt(0).getbh(Property::cell) < 0)    // a first chain without a cell gets cell 0, if that is free
        placed.try_emplace(0, chains.front().get());

    auto next = std::make_unique<CoreRtng>(pool, chains, graph->blocks());
    for (const auto& [cell, chain] : placed)
        next->map__(*chain->processor, placementOf(*chain, 0));
    next->optmz();
    return next;
}

void CoreDsp_::take(Graph& next)
{
    next->takeOver(*graph);
    std::swap(graph, next);
}

// Returns the chain's place in the graph. If the chain has no row, `index` becomes its layer.
CoreRtng::Placement CoreDsp_::placementOf(const Location& chain, int index)
{
    CorePrct& processor = *chain.processor;
    const short row = processor.getbh(Property::row);
    CoreRtng::Placement placement{.layer = row >= 0 ? row : index,
                                  .input = processor.getbh(Property::routingInput),
                                  .output = processor.getbh(Property::routingOutput),
                                  .channels = processor.getbh(Property::routedChannels),
                                  .forceInternal = processor.getbb(Property::staysInternal),
                                  .ghost = processor.getbb(Property::isGhost),
                                  .trueDummy = processor.getbb(Property::isDummy)};
    if (chain.includes) {
        placement.layer = 0;
        placement.ghost = true;
    }
    for (int i = 0; i < std::ssize(RoutingSection().functions); ++i) {
        const At function(i);
        if (const CoreAnsx key = processor.getbs(Property::routeFunction, function); key != CoreButl::sCnull)
            placement.routes.push_back(
                {.function = DataCfun().getgf(key),
                 .from = processor.getbs(Property::routeFrom, function).ToInt(),
                 .parameters = {.b = processor.getbs(Property::routeB, function).ToInt(),
                                .c = processor.getbs(Property::routeC, function).ToInt(),
                                .d = processor.getbs(Property::routeD, function).ToDouble()}});
    }
    return placement;
}

short CoreDsp_::turnsWanted() const
{
    short most = 0;
    for (const auto& chain : chains)
        most = std::max(most, chain->processor->getbh(Property::turns));
    return most;
}

BootState::Step CoreDsp_::boots(bool all)
{
    BootState::Step step;
    for (const auto& chain : chains) {
        step = chain->processor->boots(all);
        if (!step.succeeded)
            break;
    }
    return step;
}

void CoreDsp_::setmt(short mode, bool force)
{
    for (const auto& chain : chains)
        chain->processor->setmt(mode, force);
}

void CoreDsp_::ntfmx()
{
    for (const auto& chain : chains)
        if (chain->mixes)
            chain->processor->setbv(Property::mix);
}
