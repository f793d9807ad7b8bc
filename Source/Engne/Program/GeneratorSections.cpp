/*
 * Loads the LFOs, raw functions and functions, and saves changes to the LFOs and functions. The
 * key lists lfoKeys and functionKeys serve both directions, so a key that is added there is loaded
 * and saved alike. Loading goes through readFamily, saving through writeFamily, and the units hold
 * the settings in between.
 */
#include "ProgramSections.h"

namespace {

void lfoKeys(SectionKeys& keys, CoreLfo_::Settings& lfo)
{
    keys.number("MINRATE", lfo.minrate);
    keys.number("MAXRATE", lfo.maxrate);
    keys.source("SOURCE", lfo.ratename);
    keys.function("SHAPE", lfo.shape, waveforms);
    keys.number("PHASEFACTOR", lfo.phasefactor);
    keys.source("PHASESOURCE", lfo.phasename, "", SectionKeys::ifNotAbsent);
    keys.number("RATEQUANTIZE", lfo.ratequantize);
}

void functionKeys(SectionKeys& keys, JoinedInputs& inputs, bool& unbounded)
{
    inputs.list(keys, functionsOfTwo);
    keys.not0("DISABLEBOUNDS", unbounded);
    // DISABLEBOUNDS must be handled first, as it decides whether inputs outside the bounds deserve
    // a message. While saving, checkBounds does nothing.
    if (!unbounded)
        inputs.checkBounds(keys);
}

}

void readLfos(CoreProg& program, const CoreNode& element)
{
    readFamily(program, element, "LFO", program.units.lfos, program.lastActive.lfos,
               [](CoreLfo_& lfo, SectionKeys& keys) {
                   CoreLfo_::Settings settings;
                   lfoKeys(keys, settings);
                   lfo.setvl(settings);
               });
}

void readRawFunctions(CoreProg& program, const CoreNode& element)
{
    readFamily(program, element, "RAWFUN", program.units.rawFunctions, program.lastActive.rawFunctions,
               [&](CoreRfun& unit, SectionKeys& keys) {
                   JoinedInputs inputs;
                   CoreAnsx c, d;
                   bool unbounded = false;
                   // Raw functions choose from their own table, and their inputs aren't checked
                   // against bounds.
                   inputs.list(keys, DataRgfn());
                   keys.not0("DISABLEBOUNDS", unbounded);
                   keys.text("C", c);
                   keys.text("D", d);
                   unit.setvl(inputs.a, inputs.b, c, d, inputs.functionKey, program.rate, unbounded);
               });
}

void readFunctions(CoreProg& program, const CoreNode& element)
{
    int& lastActive = program.lastActive.functions;
    // If `moreFunctions` is 0, the last function that runs has index 11, which is FUN12. FUN13 has
    // index 12 and is told that it needs an extension of 12 - 11 = 1.
    const long lastRunning = program.settings.moreFunctions + 11L;
    readFamily(program, element, "FUN", program.units.functions, lastActive,
               [&, index = 0](CoreFun_& unit, SectionKeys& keys) mutable {
                   JoinedInputs inputs;
                   bool unbounded = false;
                   functionKeys(keys, inputs, unbounded);
                   unit.setvl(inputs.a, inputs.b, inputs.functionKey, unbounded);
                   if (index > lastRunning)
                       keys.hasMistake(CoreAnsx("does nothing while FUNSEXTENSION is below ") + (index - 11));
                   ++index;
               });
    // Functions beyond the limit keep their settings, but `lastActive` never points to them.
    lastActive = static_cast<int>(std::min<long>(lastActive, lastRunning));
}

void CoreProg::chglf(CoreNode& document)
{
    writeFamily(document, "LFO", units.lfos, rate, [](CoreLfo_& lfo, SectionKeys& keys) {
        CoreLfo_::Settings settings = lfo.settings();
        // The section stays empty, so writeFamily leaves the document as it is for this LFO.
        if (settings.shape == "")    // the program doesn't use this LFO
            return;
        // Only the copy changes; the LFO itself keeps its empty name.
        if (settings.ratename == "")
            settings.ratename = CoreButl::sCnull;
        lfoKeys(keys, settings);
    });
}

void CoreProg::chgfn(CoreNode& document)
{
    writeFamily(document, "FUN", units.functions, rate, [](const CoreFun_& unit, SectionKeys& keys) {
        // The order must match the members of JoinedInputs: `a`, `b`, `functionKey`.
        JoinedInputs inputs{unit.getfa().getsa(), unit.getfb().getsa(), unit.getfn()};
        bool unbounded = unit.getdb();
        functionKeys(keys, inputs, unbounded);
    });
}
