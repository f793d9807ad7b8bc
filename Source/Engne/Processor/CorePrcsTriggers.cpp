#include "CoreHutl.h"
#include "CorePrcsProperties.h"

// The properties without a value: writing one runs a command.

const CorePrcs::Properties::Table<CorePrcs::Properties::Trigger>& CorePrcs::Properties::triggers()
{
    const auto takesUp = [](auto family) {
        return [=](P& p, const At& at, Trigger) {
            if (auto* unit = unitAt(p.program->units.*family, at.index))
                takeUp(p, *unit);
        };
    };
    const auto buildMenu = [](CoreMmry& library, bool keepCase, PresetMenu::Type type) {
        library.updtt(keepCase, type);
        library.ordrt();
    };

    static const Table<Trigger> table = {
        // The program
        {121, always, nullptr, takesUp(followers)},
        {133, always, nullptr, takesUp(dynamics)},
        {143, always, nullptr, takesUp(envelopes)},
        {195, booted, nullptr,
         [](P& p, const At& at, Trigger) {
             if (const auto* parameter = unitAt(p.program->units.displayed, at.index))
                 (*parameter)->updte();
         }},
        {403, booted, nullptr,
         [](P& p, Trigger) {
             for (const CoreSptr<CorePrm_>& parameter : p.program->units.displayed)
                 parameter->updte();
         }},
        {205, always, nullptr,
         [](P& p, const At& at, Trigger) {
             auto* a = unitAt(p.program->units.displayed, at.index);
             auto* b = unitAt(p.program->units.displayed, at.subindex);
             if (!a || !b)
                 return;
             std::swap(*a, *b);
             p.adjif();
         }},
        {241, free, nullptr, [](P& p, Trigger) { p.updpm(); }},
        {283, free, nullptr, [](P& p, Trigger) { p.prupd(); }},
        {285, free, nullptr, [](P& p, Trigger) { p.processing.mixCyclesLeft = p.setup.mixRateCycles; }},

        // The processor's state
        {79, free, nullptr, [](P& p, Trigger) { p.savem(); }},
        {80, free, nullptr, [](P& p, Trigger) { p.clean(); }},
        {479, free, nullptr, [](P& p, Trigger) { p.restorePending(); }},

        // What clients work with
        {222, free, nullptr, [](P& p, Trigger) { p.messages->clear(); }},
        {225, free, nullptr, [](P& p, Trigger) { p.commands.variables.free_(); }},
        {288, free, nullptr, [](P& p, Trigger) { p.commands.programs.map__(); }},
        {239, free, nullptr, [](P& p, Trigger) { p.listFiles(); }},

        // The libraries
        {242, free, nullptr, [](P& p, Trigger) { p.sources.library->pushb(); }},
        {243, free, nullptr, [](P& p, Trigger) { p.sources.library->popb_(); }},
        {244, free, nullptr,
         [=](P& p, Trigger) { buildMenu(*p.sources.library, false, PresetMenu::numbered); }},
        {320, free, nullptr,
         [=](P& p, Trigger) {
             if (!p.sources.presets)
                 return;
             buildMenu(*p.sources.presets, true, PresetMenu::Type(p.setup.presetsMenuType));
             p.logPresets("CorePrcs memory presets rebuilds:\n");
         }},
    };
    return table;
}

void CorePrcs::setbv(int id, const CoreBnst* context)
{
    Properties::triggers().write(*this, id, {}, context);
}

// What stands behind them

void CorePrcs::listFiles()
{
    std::unique_lock hold(settingsLock);
    const auto [folder, pattern] = std::pair(clients.fileFolder, clients.filePattern);
    hold.unlock();

    CoreArry<CoreAnsx> names;
    int count = 0;
    CoreHutl::readr(folder, pattern, names, count, "0");

    hold.lock();
    clients.files.assign(names.begin(), names.begin() + count);
}
