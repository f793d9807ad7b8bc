#include "ProgramSections.h"

namespace {

void dynamicsKeys(SectionKeys& keys, CoreDynm::Settings& dynamics)
{
    if (keys.reads())
        dynamics.expander = keys.has("RATIOEXPSOURCE") && !keys.has("RATIOCOMSOURCE");
    if (dynamics.expander)
        keys.source("RATIOEXPSOURCE", dynamics.rationame);
    else
        keys.source("RATIOCOMSOURCE", dynamics.rationame);
    keys.source("THRESHOLDSOURCE", dynamics.thresholdname);
    keys.onlySource("INPUTSOURCE", dynamics.inputname);

    short curve = dynamics.curve.value_or(-1);
    keys.truncated("RATIOCURVE", curve, -1);
    dynamics.curve = curve < 0 ? std::nullopt : std::optional(curve);
    keys.number("RANGELIMIT", dynamics.rangelimit);
    keys.number("GAINPADFACTOR", dynamics.gainpad);
}

void envelopeKeys(SectionKeys& keys, CoreEnv_::Settings& envelope)
{
    constexpr const char* levels[] = {"START", "ATTACK", "BREAK", "SUSTAIN"};
    constexpr const char* segments[] = {"ATTACK", "DECAY", "SLOPE", "RELEASE"};

    SectionKeys control = keys.inner("CONTROL");
    control.onlySource("ACTIVSOURCE", envelope.activationname);
    control.source("DEACTIVSOURCE", envelope.deactivationname);

    SectionKeys level = keys.inner("LEVEL");
    for (int i = 0; i < 4; ++i)
        level.number(levels[i], envelope.levels[i]);
    SectionKeys common = level.inner("COMMON");
    common.number("MODFACTOR", envelope.levelfactor);
    common.source("MODSOURCE", envelope.levelname);

    SectionKeys time = keys.inner("TIME");
    for (int i = 0; i < 4; ++i)
        time.time(segments[i], envelope.times[i]);
    common = time.inner("COMMON");
    common.number("MODFACTOR", envelope.timefactor);
    common.source("MODSOURCE", envelope.timename);

    SectionKeys curve = keys.inner("CURVE");
    for (int i = 0; i < 4; ++i)
        curve.truncated(segments[i], envelope.curves[i]);
}

// Configures a unit if the file has a section for it. Switches the unit off first, as a unit that is on would
// otherwise stay on, whatever its new settings.
template <class Unit, class List>
void read(Unit& unit, SectionKeys& keys, List list)
{
    unit.setvl();
    if (!keys.exists())
        return;
    typename Unit::Settings settings;
    list(keys, settings);
    unit.setvl(settings);
}

}

void readDynamics(CoreProg& program, const CoreNode& element)
{
    readFamily(program, element, "DNM", program.units.dynamics, program.lastActive.dynamics,
               [](CoreDynm& unit, SectionKeys& keys) { read(unit, keys, dynamicsKeys); });
}

void readEnvelopes(CoreProg& program, const CoreNode& element)
{
    readFamily(program, element, "ENV", program.units.envelopes, program.lastActive.envelopes,
               [](CoreEnv_& unit, SectionKeys& keys) { read(unit, keys, envelopeKeys); });
}

void CoreProg::chgdy(CoreNode& document)
{
    writeFamily(document, "DNM", units.dynamics, rate, [](CoreDynm& unit, SectionKeys& keys) {
        CoreDynm::Settings settings = unit.settings();
        // Write an expander's ratio key even without a source: a load recognises the expander by that key.
        if (settings.rationame == "")
            settings.rationame = settings.expander ? DataSrce::sCoff : "";
        dynamicsKeys(keys, settings);
    });
}

void CoreProg::chgen(CoreNode& document)
{
    writeFamily(document, "ENV", units.envelopes, rate, [](CoreEnv_& unit, SectionKeys& keys) {
        CoreEnv_::Settings settings = unit.settings();
        envelopeKeys(keys, settings);
    });
}
