/*
 * Configures the clippers, blenders, delayer, auxiliaries and connections from the `PROGRAM`
 * element. Each reader gathers keys in local variables and hands them to its unit. For a missing
 * section, the clippers, blenders, delayer and connections get `setvl()` without arguments
 * instead. Numbered units go through readFamily, which visits each unit whether or not its section
 * exists. Later stages learn from `program.lastActive` and `program.settings` what was found.
 */
#include "ProgramSections.h"

// Readers for units whose settings don't change while the program runs, so a save doesn't write them.

namespace {

void readClipper(CoreProg& program, const CoreNode& element, const char* tag, CorePfun& clipper)
{
    SectionKeys keys = openSection(program, element, tag);
    if (!keys.exists()) {
        clipper.setvl();
        return;
    }

    CorePfun::Settings settings;
    keys.source("THRESHOLD", settings.threshold);
    keys.source("RANGE", settings.range);
    keys.source("A", settings.a);
    keys.function("FUN", settings.functionKey, DataPgfn());
    keys.source("B", settings.b);
    keys.number("INPUTADJUST", settings.inputDecibels);
    keys.number("CEILING", settings.ceilingDecibels, 1000);
    keys.truncated("ASYMTYPE", settings.polarity);
    keys.above0("UNFOLDING", settings.folds);
    keys.truncated("FULLRANGE", settings.mode);
    // The keys are numbered from 1, in the order of `program.raws`. If several are set, the last
    // one wins: with RAW1 and RAW3, `measured` points to the third element. It points into
    // `program.raws` itself, so the elements must stay in place until their data is used.
    for (int number = 1; const CoreProg::RAWLOC& raw : program.raws) {
        bool chosen = false;
        keys.not0((CoreAnsx("RAW") + number++).c_str(), chosen);
        if (chosen)
            settings.measured = &raw;    // the data of the RAW section is loaded later
    }
    clipper.setvl(settings);
}

void readBlender(CoreBfun& blender, SectionKeys& keys)
{
    if (!keys.exists()) {
        blender.setvl();
        return;
    }
    JoinedInputs inputs;
    inputs.list(keys, DataBgfn());
    blender.setvl(inputs.a, inputs.b, inputs.functionKey);
}

// BLENDERASFIRST wins if both keys are set. Without either, the result is `last`.
ProgramSettings::BlenderPlacement placement(SectionKeys keys)
{
    bool first = false, beforeMeters = false;
    keys.above0("BLENDERASFIRST", first);
    keys.above0("BLENDERBEFOREMETERS", beforeMeters);
    if (first)
        return ProgramSettings::beforeClipper;
    return beforeMeters ? ProgramSettings::beforeMeters : ProgramSettings::last;
}

}

void readClippers(CoreProg& program, const CoreNode& element)
{
    readClipper(program, element, "CLIPPER", program.units.clipper);
    readClipper(program, element, "INPUTCLIPPER", program.units.inputClipper);
}

void readBlenders(CoreProg& program, const CoreNode& element)
{
    auto& blenders = program.units.blenders;
    int& lastActive = program.lastActive.blenders;
    readFamily(program, element, "BLENDER", blenders, lastActive, readBlender);
    // This must come after the family: if BLENDER1 is missing, readFamily resets `blenders[0]`,
    // which would discard what BLENDER has set. If a file has both sections, BLENDER wins.
    SectionKeys unnumbered = openSection(program, element, "BLENDER");
    if (unnumbered.exists()) {    // BLENDER means the same as BLENDER1
        readBlender(blenders[0], unnumbered);
        lastActive = std::max(lastActive, 0);
    }
    const ProgramSettings::BlenderPlacement placed = placement(SectionKeys::from(&element, program.rate));
    // Asks the blenders that were configured above, so it can't move up. If none is active,
    // `settings.blenders` keeps its value, whatever the placement keys say.
    if (std::ranges::any_of(blenders, &CoreBfun::isact))
        program.settings.blenders = placed;

    readFamily(program, element, "INPUTBLENDER", program.units.inputBlenders,
               program.lastActive.inputBlenders, readBlender);
}

void readDelayer(CoreProg& program, const CoreNode& element)
{
    CoreDlyx& delayer = program.units.delayer;
    SectionKeys keys = openSection(program, element, "DELAYER");
    CoreDlyx::Settings settings;
    keys.truncated("DELAY", settings.delay);
    keys.source("DELAYSOURCE", settings.delayname, "ON");
    keys.truncated("MINDELAY", settings.mindelay);
    keys.truncated("FADEIN", settings.fadein, 2000);
    keys.not0("MUTELEFT", settings.muteleft);
    keys.not0("MUTERIGHT", settings.muteright);
    if (!keys.exists()) {
        delayer.setvl();
        return;
    }
    delayer.setvl(settings, program.rate);

    // Numbers may have gaps. The delayer isn't told them: FUN1 and FUN3 lead to two calls of
    // `setfn`, in that order.
    for (int number = 1; number <= 8; ++number) {
        SectionKeys function = keys.inner((CoreAnsx("FUN") + number).c_str());
        if (!function.exists())
            continue;
        JoinedInputs inputs;
        inputs.list(function, DataDlgf());
        delayer.setfn(inputs.a, inputs.b, inputs.functionKey);
    }
}

void readAuxiliaries(CoreProg& program, const CoreNode& element)
{
    SectionKeys keys = openSection(program, element, "AUX");
    // Depends on the section alone, even if that names no source. The units below are set in
    // either case.
    program.settings.auxiliaries = keys.exists();
    for (int number = 1; CoreParm & auxiliary : program.units.auxiliaries) {
        CoreAnsx source;
        keys.source((CoreAnsx("AUX") + number++).c_str(), source);
        auxiliary.setsr(source, 0, 1);
    }
}

void readConnections(CoreProg& program, const CoreNode& element)
{
    readFamily(program, element, "CON", program.units.connections, program.lastActive.connections,
               [](CoreConn& connection, SectionKeys& keys) {
                   if (!keys.exists()) {
                       connection.setvl();
                       return;
                   }
                   CoreAnsx written, target;
                   short slot = 0;
                   keys.input("A", written, "0");
                   keys.onlySource("B", target);
                   // The connection writes to this source, so a key that names it isn't reported
                   // as never moving. The order of sections doesn't matter, as that check waits
                   // until the load ends.
                   KeysLookedFor::addMoved(target);
                   keys.truncated("SYNC", slot);
                   connection.setvl(slot, written, target);
               });
}
