#include "CoreProg.h"

CoreProg::CoreProg(const Services& services, const Setup& setup)
    : services(services), setup(setup),
      units({services.pool, services.syncSlots, services.blink}, setup.ninthMix, setup.tenthMix),
      sections(setup.sections + 1)
{
    uload();
}

void CoreProg::uload()
{
    loaded = false;
    header.nameChanged = false;
    for (CoreAnsx& category : header.categories)
        category = "";
    header.vendor = header.description = "";
    header.vectorFile = "0";

    for (CoreHloc& section : sections)
        section = {};
    sectionCount = 0;
    aBlock.present = false;

    for (CoreRfun& unit : units.rawFunctions) {    // raw functions still point to data that is deleted next
        for (int list = 0; list < CoreRfun::iCsupportedraws; ++list)
            unit.setvl(list, {});
        unit.chckv();
    }
    for (RAWLOC& raw : raws)
        raw = {};
    fileNames.clear();
    for (const CoreSptr<CorePrm_>& unit : units.displayed)
        unit->setvl(false);

    lastActive = setup.freezeResources ? LastActive{-1, -1, -1, -1, -1, -1, -1, -1, -1, -1} : LastActive();
}

void CoreProg::setrt(int newRate)
{
    const int oldRate = std::exchange(rate, newRate);
    if (newRate == oldRate)
        return;
    for (CoreEnvf& follower : units.followers)
        follower.setrt(newRate);
    for (CoreEnv_& envelope : units.envelopes)
        envelope.setrt(newRate, oldRate);
    for (CoreRfun& function : units.rawFunctions)
        function.setrt(newRate);
    units.delayer.setrt(newRate);
    kernelPeriod = CoreButl::tpfup(rate, settings.kernelProgramRate);
}

namespace {

const CoreVctr* firstLeaf(const CoreVctr* node)
{
    while (node && !node->islf_())
        node = node->getel().front().vector.get();
    return node;
}

}

int CoreProg::RAWLOC::levels() const
{
    const CoreVctr* leaf = firstLeaf(root.get());
    return leaf ? static_cast<int>(leaf->getel().size()) : 0;
}

double CoreProg::RAWLOC::decibels(int level) const
{
    return firstLeaf(root.get())->getel()[level].weight;
}

double CoreProg::RAWLOC::response(int level) const
{
    const CoreSptr<StereoBuffer>& samples = firstLeaf(root.get())->getel()[level].response.samples;
    return samples ? *Stereo(*samples).left : 0;
}
