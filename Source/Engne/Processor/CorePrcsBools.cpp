#include "CorePrcsProperties.h"

const CorePrcs::Properties::Table<bool>& CorePrcs::Properties::bools()
{
    const auto setInvisible = [](P& p, bool on) {
        p.program->settings.invisibleThread = p.convolution.neverWaits = on;
    };

    static const Table<bool> table = {
        // Booting
        {2, free, [](P& p) { return p.sources.library->getwp(p.loaded.slot); }},
        {20, booted, setup(&ProcessorSetup::scanAtBoot)},
        {21, booted, setup(&ProcessorSetup::fastBoot)},
        {22, always, [](P& p) { return p.setup.fastBoot && !p.setup.installerPresent; }},
        {46, free, [](P& p) { return p.boot.pending.load(); }},
        {342, free, [](P& p) { return p.boot.pending.load(); }},
        {144, free, nullptr, [](P& p, bool all) { p.showBoot(p.boots(all)); }},
        {146, always, [](P& p) { return p.boot.shown.first; }},
        {147, always, [](P& p) { return p.boot.shown.last; }},
        {148, always, [](P& p) { return p.boot.shown.succeeded; }},

        // The way of the sound
        {24, booted, [](P& p) { return p.program->settings.invisibleThread; }, setInvisible},
        {25, booted, [](P& p) { return p.convolution.workerEngaged; }},
        {26, booted, [](P& p) { return p.setup.threaded; }},
        {35, booted, [](P& p) { return p.setup.noDrop; },
         [=](P& p, bool on) {
             p.setup.noDrop = on;
             setInvisible(p, on);
         }},
        {37, booted, setup(&ProcessorSetup::autoThread)},
        {53, free, [](P& p) { return p.bypassed.load(); }, [](P& p, bool on) { p.setby(on); }},
        {258, free, [](P& p) { return p.settledBypass.load(); }, [](P& p, bool on) { p.switchSoftware(on); }},
        {254, always, nullptr,
         [](P& p, bool on) {
             if (p.stereoChannel.exchange(on) != on)
                 p.changeByItself([&] { p.allcq(); });
         }},
        {255, free, [](P& p) { return p.hasSideRing.load(); }},
        {335, free, [](P& p) { return p.setup.legacyStereoChannel || !p.stereoChannel; }},

        // The convolution
        {14, free, [](P& p, const At& at) { return p.setst(at.index); }},
        {42, always, [](P& p) { return p.convolution.fellBack; }},
        {157, always, [](P& p, const At& at) { return p.isbev(at.index); }},
        {162, always, [](P& p, const At& at) { return p.getoe(at.index, at.subindex); }},
        {165, always, nullptr, [](P& p, const At& at, bool on) { p.program->setn3(at.index, on); }},

        // The program
        {23, booted, setting(&ProgramSettings::forceBlockStage)},
        {27, booted, [](P& p) { return p.program->settings.forceHybrid; }},
        {33, booted, setting(&ProgramSettings::forceMono)},
        {58, always, [](P& p) { return p.program->header.nameChanged; }},
        {263, always, [](P& p) { return p.program->settings.auxiliaries; }},
        {108, always, of(functions, [](const CoreFun_& unit) { return unit.getfa().iscst(); })},
        {109, always, of(functions, [](const CoreFun_& unit) { return unit.getfb().iscst(); })},
        {206, always, of(displayed, [](const auto& unit) { return unit->getfa().iscst(); })},
        {207, always, of(displayed, [](const auto& unit) { return unit->getfb().iscst(); })},
        {196, always, of(displayed, &CorePrm_::isdis),
         [](P& p, const At& at, bool on) {
             if (const auto* unit = unitAt(p.program->units.displayed, at.index)) {
                 (*unit)->setds(on);
                 p.adjif();
             }
         }},
        {154, free,
         [](P& p, const At& at) -> std::optional<bool> {
             const CoreIfce* control = unitAt(p.program->units.controls, at.index);
             return p.boot.pending || (control && control->isalt());
         }},
        {187, free, nullptr, to(controls, &CoreIfce::mode_)},
        {192, free, of(controls, [](const CoreIfce& control) { return control.isval(true); })},

        // How it was loaded
        {11, booted, [](P& p) -> bool& { return p.loaded.ownRate; }},
        {31, booted, [](P& p) { return p.loaded.otherFileRate; }},
        {264, free, [](P& p) { return p.loaded.packedFallback.load(); }},
        {307, always, [](P& p) { return p.loaded.plugin.load(); }},
        {309, always, [](P& p) -> bool& { return p.loaded.pluginLately; }},
        {326, always, [](P& p) { return p.otherRateThanHost; }},
        {337, booted, [](P& p) { return p.loaded.needsRate; }},
        {407, free, [](P& p) { return p.notices.loadEnded && !p.chunk.restoring; }},
        {410, free, [](P& p) { return !p.notices.filesOpened || !p.chunk.restoring; }},
        {440, always, [](P& p) -> bool& { return p.routing.present; }},

        // Notices
        {59, free, [](P& p) { return p.midi.actvt(); }},
        {60, free, [](P& p) { return p.notices.refresh.exchange(false); }},
        {63, free, [](P& p) { return p.notices.programChanged.exchange(false); }},
        {374, free, [](P& p) { return p.notices.slotLoaded.exchange(false); }},
        {81, free, [](P& p) { return p.updld(); }},
        {349, free, [](P& p) { return p.updld(); }},
        {218, free, [](P& p) { return p.overload.shown.load(); }},

        // Commands and libraries
        {226, free, [](P& p) { return p.batch(); }},
        {495, free, [](P& p) { return p.addos(p.read(p.addons.name)); }},
        {289, free,
         [](P& p, const At& at) { return p.commands.programs.issel(p.loaded.slot, at.index + 1U); }},
        {290, free, [](P& p) { return p.commands.programs.isact(); }},
        {312, free, [](P& p) -> std::atomic<bool>& { return p.commands.slave; }},
        {248, free, [](P& p) { return p.sources.library->islte(); }},
        {325, free, [](P& p) { return p.sources.presets && p.sources.presets->islte(); }},

        // Of the setup, and for the saved state
        {41, always, setup(&ProcessorSetup::mode)},
        {284, always, [](P& p) { return p.setup.mixRate > 0; }},
        {298, always, [](P& p) { return p.setup.dataArchive; }},
        {499, always, nullptr, [](P& p, bool on) { p.chunk.namesProgram = on; }},
        {516, always, nullptr, [](P& p, bool on) { p.chunk.firstLazyRate = on; }},

        // What clients keep here
        {181, always, [](P& p) { return p.clients.slider.learning; }},
        {304, always, [](P& p) { return p.clients.skinBody.value_or(p.setup.skinBodyName != ""); },
         [](P& p, bool on) { p.clients.skinBody = on; }},
        {399, always, [](P& p) { return p.clients.latch; }, [](P& p, bool on) { p.clients.latch |= on; }},
    };
    return table;
}

bool CorePrcs::getbb(int id, const CoreBnst* context)
{
    return Properties::bools().read(*this, id, context).value_or(false);
}

void CorePrcs::setbb(int id, bool value, const CoreBnst* context)
{
    Properties::bools().write(*this, id, value, context);
}

void CorePrcs::getab(int id, CoreArrt<bool>& table)
{
    constexpr int alternateBanks = 154, differences = 397;
    if (broken || (id != alternateBanks && id != differences))
        return;
    for (int i = 0; i < table.size(); ++i) {
        auto& entry = table[i];
        const CoreIfce* control = unitAt(program->units.controls, id == alternateBanks ? entry.first : i);
        if (id == differences)
            entry.value = entry.requested && control && control->getvl(false, false) != control->getpa();
        else if (boot.pending)
            entry.value = entry.requested;
        else if (entry.requested && control)
            entry.value = control->isalt();
    }
}
