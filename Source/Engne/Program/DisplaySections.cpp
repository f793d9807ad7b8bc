#include "ProgramSections.h"

namespace {

struct Displayed {
    CorePrm_::Display display;
    JoinedInputs inputs;

    bool operator==(const Displayed&) const = default;
};

// How a save writes a parameter that the program doesn't use. Others may drive its source, so it stays off.
const Displayed unused{.display = {.visible = false}, .inputs = {.functionKey = "a"}};

void displayKeys(SectionKeys& keys, Displayed& parameter)
{
    CorePrm_::Display& display = parameter.display;
    keys.text("PRELABEL", display.prefixLabel);
    keys.text("LABEL", display.label);
    keys.text("PREUNIT", display.prefixUnit);
    keys.text("POSTUNIT", display.postfixUnit);
    keys.text("UNIT", display.unit);
    keys.number("MINVALUE", display.minimum);
    keys.number("MAXVALUE", display.maximum);
    keys.number("BARMINVALUE", display.barMinimum, display.minimum);
    keys.number("BARMAXVALUE", display.barMaximum, display.maximum);
    parameter.inputs.list(keys);
}

// The one key whose "0" counts.
bool isVisible(const CoreNode& section)
{
    const CoreNode* visible = section.getcd("VISIBLE");
    return !visible || visible->getvl().Trim() == "" || section.getld("VISIBLE") != 0;
}

void read(CorePrm_& unit, SectionKeys& keys, bool visible, bool kernii)
{
    Displayed parameter{.display = {.visible = visible, .kernii = kernii}};
    displayKeys(keys, parameter);
    if (parameter == unused)
        unit.setvl(false);
    else
        unit.setvl(parameter.inputs.a, parameter.inputs.b, parameter.inputs.functionKey, parameter.display);
}

CoreAnsx nameOf(bool kernii, int number)
{
    return CoreAnsx(kernii ? "KERNIIPRM" : "PRM") + number;
}

}

void readDisplay(CoreProg& program, const CoreNode& element)
{
    for (const CoreSptr<CorePrm_>& unit : program.units.displayed)
        unit->setvl(false);
    const CoreNode* display = sectionOf(element, "DISPLAY");
    if (!display)
        return;

    for (const bool kernii : {false, true})    // the second kind wins
        for (int number = 1; const CoreSptr<CorePrm_>& unit : program.units.displayed) {
            SectionKeys keys = openSection(program, *display, nameOf(kernii, number++));
            if (keys.exists())
                read(*unit, keys, isVisible(*display->getcd(program.readingTag)), kernii);
        }
}

void CoreProg::chgpt(CoreNode& document)
{
    for (int number = 1; const CoreSptr<CorePrm_>& unit : units.displayed) {
        Displayed parameter{unit->settings(), {unit->getfa().getsa(), unit->getfb().getsa(), unit->getfn()}};
        CoreNode section(nameOf(unit->iscr2(), number++));
        if (!unit->isdis())
            section.addcd(CoreNode("VISIBLE", "0"));
        auto keys = SectionKeys::into(section, rate);
        displayKeys(keys, parameter);
        document.prplc({"PROGRAM", "DISPLAY", section.gettx()}, section, true);
    }
}
