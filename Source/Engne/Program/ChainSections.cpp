#include "ProgramSections.h"

// What stands around the convolution. None of it changes while the program runs, so nothing goes back.

namespace {

void readClipper(CoreProg& program, const CoreNode& element, const char* tag, CorePfun& clipper)
{
    program.readingTag = tag;
    auto keys = SectionKeys::from(sectionOf(element, tag), program.rate);
    if (!keys.exists()) {
        clipper.setvl();
        return;
    }

    CorePfun::Settings settings;
    keys.source("THRESHOLD", settings.threshold);
    keys.source("RANGE", settings.range);
    keys.source("A", settings.a);
    keys.text("FUN", settings.functionKey);
    keys.source("B", settings.b);
    keys.number("INPUTADJUST", settings.inputDecibels);
    keys.number("CEILING", settings.ceilingDecibels, 1000);
    keys.truncated("ASYMTYPE", settings.polarity);
    keys.above0("UNFOLDING", settings.folds);
    keys.truncated("FULLRANGE", settings.mode);
    for (int number = 1; const CoreProg::RAWLOC& raw : program.raws) {
        bool chosen = false;
        keys.not0((CoreAnsx("RAW") + number++).c_str(), chosen);
        if (chosen)
            settings.measured = &raw;    // is loaded later
    }
    clipper.setvl(settings);
}

void readBlender(CoreBfun& blender, SectionKeys& keys)
{
    if (!keys.exists()) {
        blender.setvl();
        return;
    }
    CoreAnsx a, b, functionKey;
    keys.source("A", a);
    keys.source("B", b);
    keys.text("FUN", functionKey);
    blender.setvl(a, b, functionKey);
}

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
    auto unnumbered = SectionKeys::from(sectionOf(element, "BLENDER"), program.rate);
    bool any = false;
    readFamily(program, element, "BLENDER", program.units.blenders, program.lastActive.blenders,
               [&, first = true](CoreBfun& blender, SectionKeys& numbered) mutable {
                   SectionKeys& keys =
                       std::exchange(first, false) && unnumbered.exists() ? unnumbered : numbered;
                   any = any || keys.exists();
                   readBlender(blender, keys);
               });
    if (unnumbered.exists())
        program.lastActive.blenders = std::max(program.lastActive.blenders, 0);
    program.settings.blenders =
        any ? placement(SectionKeys::from(&element, program.rate)) : ProgramSettings::last;

    readFamily(program, element, "INPUTBLENDER", program.units.inputBlenders,
               program.lastActive.inputBlenders, readBlender);
}

void readDelayer(CoreProg& program, const CoreNode& element)
{
    program.readingTag = "DELAYER";
    CoreDlyx& delayer = program.units.delayer;
    auto keys = SectionKeys::from(sectionOf(element, "DELAYER"), program.rate);
    if (!keys.exists()) {
        delayer.setvl();
        return;
    }

    CoreDlyx::Settings settings;
    keys.truncated("DELAY", settings.delay);
    keys.source("DELAYSOURCE", settings.delayname, "ON");
    keys.truncated("MINDELAY", settings.mindelay);
    keys.truncated("FADEIN", settings.fadein, 2000);
    keys.not0("MUTELEFT", settings.muteleft);
    keys.not0("MUTERIGHT", settings.muteright);
    delayer.setvl(settings, program.rate);

    for (int number = 1; number <= 8; ++number) {
        SectionKeys function = keys.inner((CoreAnsx("FUN") + number).c_str());
        if (!function.exists())
            continue;
        CoreAnsx a, b, curveKey;
        function.source("A", a);
        function.source("B", b);
        function.text("FUN", curveKey);
        delayer.setfn(a, b, curveKey);
    }
}

void readAuxiliaries(CoreProg& program, const CoreNode& element)
{
    program.readingTag = "AUX";
    auto keys = SectionKeys::from(sectionOf(element, "AUX"), program.rate);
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
                   connection.setvl();
                   if (!keys.exists())
                       return;
                   CoreAnsx written, target;
                   short slot = 0;
                   keys.source("A", written, "0");
                   keys.source("B", target, "0");
                   keys.truncated("SYNC", slot);
                   connection.setvl(slot, written, target);
               });
}
