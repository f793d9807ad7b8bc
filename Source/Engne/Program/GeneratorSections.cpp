#include "ProgramSections.h"

namespace {

void lfoKeys(SectionKeys& keys, CoreLfo_::Settings& lfo)
{
    keys.number("MINRATE", lfo.minrate);
    keys.number("MAXRATE", lfo.maxrate);
    keys.source("SOURCE", lfo.ratename);
    keys.text("SHAPE", lfo.shape);
    keys.number("PHASEFACTOR", lfo.phasefactor);
    keys.source("PHASESOURCE", lfo.phasename, "", SectionKeys::ifNotAbsent);
    keys.number("RATEQUANTIZE", lfo.ratequantize);
}

struct Function {
    CoreAnsx a, b, key;
    bool unbounded = false;
};

void functionKeys(SectionKeys& keys, Function& function)
{
    keys.source("A", function.a);
    keys.source("B", function.b);
    keys.text("FUN", function.key);
    keys.not0("DISABLEBOUNDS", function.unbounded);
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
                   Function function;
                   CoreAnsx c, d;
                   functionKeys(keys, function);
                   keys.text("C", c);
                   keys.text("D", d);
                   unit.setvl(function.a, function.b, c, d, function.key, program.rate, function.unbounded);
               });
}

void readFunctions(CoreProg& program, const CoreNode& element)
{
    int& lastActive = program.lastActive.functions;
    readFamily(program, element, "FUN", program.units.functions, lastActive,
               [](CoreFun_& unit, SectionKeys& keys) {
                   Function function;
                   functionKeys(keys, function);
                   unit.setvl(function.a, function.b, function.key, function.unbounded);
               });
    lastActive = static_cast<int>(std::min<long>(lastActive, program.settings.moreFunctions + 11L));
}

void CoreProg::chglf(CoreNode& document)
{
    writeFamily(document, "LFO", units.lfos, rate, [](CoreLfo_& lfo, SectionKeys& keys) {
        CoreLfo_::Settings settings = lfo.settings();
        if (settings.shape == "")    // the program doesn't use it
            return;
        if (settings.ratename == "")
            settings.ratename = CoreButl::sCnull;
        lfoKeys(keys, settings);
    });
}

void CoreProg::chgfn(CoreNode& document)
{
    writeFamily(document, "FUN", units.functions, rate, [](const CoreFun_& unit, SectionKeys& keys) {
        Function function{unit.getfa().getsa(), unit.getfb().getsa(), unit.getfn(), unit.getdb()};
        functionKeys(keys, function);
    });
}
