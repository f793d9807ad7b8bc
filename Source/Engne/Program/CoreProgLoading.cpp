#include "CoreLog_.h"
#include "ProgramSections.h"

namespace {

// Calls `act` with each mix control and its key. Leaves out controls 9 and 10 if they are gains.
template <class Do>
void forMixControls(CoreProg& program, Do act)
{
    for (int number = 1; number <= 10; ++number)
        if (!(number == 9 && !program.setup.ninthMix) && !(number == 10 && !program.setup.tenthMix))
            act(program.units.controls[number - 1], CoreAnsx("MIX") + number);
}

void readMixControls(CoreProg& program, const CoreNode& element, bool keep)
{
    auto keys = SectionKeys::from(&element, program.rate);
    for (int number = 1; number <= 10; ++number)
        keys.mayHave({(CoreAnsx("MIX") + number).c_str()});
    const bool lastForced = program.settings.forceMemory;
    if (keep && !lastForced && !(element.getld("FORCEMEMORY") > 0))
        return;
    forMixControls(program, [&](CoreIfce& control, const CoreAnsx& key) {
        program.readingTag = key;
        double value = -1;
        keys.number(key.c_str(), value, -1);
        if (const double wrapped = CoreGfun::wrapped(value); wrapped != value)
            keys.inner(key.c_str())
                .hasMistake("is \"" + element.getls(key) + "\", which functions take as " + wrapped +
                            ": it goes from -1 to 1");
        if (keys.has(key) && lastForced)
            control.setiv(true);
        else
            control.setiv(value, keys.has(key), true, false);
    });
}

}

bool CoreProg::load_(const CoreNode* document, const Loading& how)
{
    if (services.messages)
        services.messages->addrw(CoreLog_::sCstatspar);
    uload();
    units.sources->zero_();
    CoreLog_::debug("load_ starts", 1, 2);

    const auto attempt = [&](auto step, auto logFailure) {
        try {
            step();
            return true;
        } catch (...) {
            logFailure();
            uload();
            return false;
        }
    };
    if (attempt([&] { readProgram(document, how); }, [&] { CoreLog_::logtg(readingTag, 1); })) {
        const bool started =
            attempt([&] { start(how); }, [&] { CoreLog_::loger(CoreAnsx("start ") + header.name, 1); });
        loaded = attempt([&] { starr(); }, [&] { CoreLog_::loger(CoreAnsx("starr ") + header.name, 1); }) &&
                 started;
    }
    CoreLog_::debug("load_ ends", 1, 2);
    return loaded;
}

void CoreProg::readProgram(const CoreNode* document, const Loading& how)
{
    readingTag = "PROGRAM";
    const CoreNode* found = document ? sectionOf(*document, readingTag) : nullptr;
    if (!found)
        throw readingTag;
    const CoreNode& element = *found;
    std::ranges::copy(how.sideDelays, sideDelays);

    readHeader(*this, element);
    readMixControls(*this, element, how.keepMixControls);
    readSettings(*this, element, how.forcedRate);
    readClippers(*this, element);
    readBlenders(*this, element);
    readDelayer(*this, element);
    readLfos(*this, element);
    readRawFunctions(*this, element);
    readFunctions(*this, element);
    readFollowers(*this, element);
    readDynamics(*this, element);
    readEnvelopes(*this, element);
    readAuxiliaries(*this, element);
    readConnections(*this, element);
    readDisplay(*this, element);
    readResponses(*this, element);
    readABlock(*this, element);
    const bool isSilent = sectionCount == 0 && !aBlock.present;
    if (isSilent) {    // log this before other errors, as users see the first one
        CoreLog_::loger("It has neither H1 nor A1", 1);
        for (const char* name : {"H1", "A1"})
            if (const CoreNode* section = element.getcd(name); section && !element.exslc(name))
                KeysLookedFor::addMistake(*section, "is empty");
    }
    readRaws(*this, element);
    KeysLookedFor::allLookedFor();
    if (isSilent)
        throw readingTag = "A1";
}

void CoreProg::write(CoreNode& document, bool ownRate, long microseconds)
{
    chgmx(document);
    chggl(document);
    chglf(document);
    chgpr(document, ownRate, microseconds);
    chgfn(document);
    chgef(document);
    chgen(document);
    chgdy(document);
    chgpt(document);
    chgmd(document, header.elementNumber, header.elementName, header.elementGroup);
}

void CoreProg::chgmx(CoreNode& document)
{
    CoreNode& element = document.make({"PROGRAM"});
    auto keys = SectionKeys::into(element, rate);
    forMixControls(*this, [&](const CoreIfce& control, const CoreAnsx& key) {
        element.delcn(key);
        double value = control.getiv(true);
        if (control.isval(true))
            keys.number(key.c_str(), value, -1);
    });
    double in = units.inputGain();
    double out = units.outputGain();
    keys.gain("GAININ", in, 0);
    keys.gain("GAINOUT", out, 0);
}

void CoreProg::chgmd(CoreNode& document, int elementNumber, const CoreAnsx& elementName,
                     const CoreAnsx& group)
{
    if (elementNumber < -1)
        return;
    auto keys = SectionKeys::into(document.make({"PROGRAM"}), rate);
    const auto write = [&](const char* name, CoreAnsx text) {
        if (text != "")
            keys.text(name, text);
    };
    if (elementNumber >= 0)
        keys.digits("TESSILELEMENT", elementNumber, -1);
    write("TESSILELEMENTNAME", elementName);
    write("TESSILGROUP", group);
}

bool CoreProg::bvers() const
{
    const CoreAnsx version = CoreLog_::sCversion_;
    return header.versionFrom <= version && version <= header.versionTo;
}
