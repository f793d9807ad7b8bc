#include "ProgramSections.h"

#include <map>

namespace {

struct Displayed {
    CorePrm_::Display display;
    JoinedInputs inputs;
};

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
    parameter.inputs.list(keys, functionsOfTwo);
    parameter.inputs.checkBounds(keys);
}

// Returns whether a parameter is visible. In other keys, "0" means "no value", but here it means "no".
bool isVisible(const CoreNode& section)
{
    const CoreNode* visible = section.getcd("VISIBLE");
    return !visible || visible->getvl().Trim() == "" || section.getld("VISIBLE") != 0;
}

void read(CorePrm_& unit, SectionKeys& keys, bool visible, bool kernii)
{
    Displayed parameter{.display = {.visible = visible, .kernii = kernii}};
    displayKeys(keys, parameter);
    keys.mayHave({"VISIBLE"});
    const std::string& control = parameter.display.prefixLabel.str();
    if (control != "" && (control.size() > 1 || control < "1" || control > "8"))
        keys.inner("PRELABEL").hasMistake("does nothing: it takes a number from 1 to 8");
    unit.setvl(parameter.inputs.a, parameter.inputs.b, parameter.inputs.functionKey, parameter.display);
}

CoreAnsx nameOf(bool kernii, int number)
{
    return CoreAnsx(kernii ? "KERNIIPRM" : "PRM") + number;
}

}

// Reads the parameters on the display. The user can move a parameter to another place, but the parameter
// keeps its number, as other units are bound to that number.
void readDisplay(CoreProg& program, const CoreNode& element)
{
    auto& units = program.units.displayed;
    std::ranges::sort(units, {}, [](const CoreSptr<CorePrm_>& unit) { return unit->number; });
    for (const CoreSptr<CorePrm_>& unit : units)
        unit->setvl(false);
    const CoreNode* display = sectionOf(element, "DISPLAY");
    if (!display)
        return;

    std::map<int, int> places;                 // place on the display, by parameter number
    for (const bool kernii : {false, true})    // KERNIIPRM1 replaces PRM1, and so on
        for (const CoreSptr<CorePrm_>& unit : units) {
            SectionKeys keys = openSection(program, *display, nameOf(kernii, unit->number));
            if (!keys.exists())
                continue;
            read(*unit, keys, isVisible(*display->getcd(program.readingTag)), kernii);
            keys.digits("PLACE", places[unit->number], unit->number);
        }
    std::ranges::stable_sort(units, {}, [&](const CoreSptr<CorePrm_>& unit) {
        const auto place = places.find(unit->number);
        return place == places.end() ? unit->number : place->second;
    });
}

// A written section moves to the end of its parent. So always write DISPLAY and all its sections, even if
// they are unchanged: their order is then the same after every save.
void CoreProg::chgpt(CoreNode& document)
{
    CoreNode& program = document.make({"PROGRAM"});
    if (const CoreNode* present = program.getcd("DISPLAY")) {
        CoreNode display = *present;
        program.delcn("DISPLAY");
        program.addcd(std::move(display));
    }
    for (int place = 1; const CoreSptr<CorePrm_>& unit : units.displayed) {
        Displayed parameter{unit->settings(), {unit->getfa().getsa(), unit->getfb().getsa(), unit->getfn()}};
        CoreNode section(nameOf(unit->iscr2(), unit->number));
        if (!unit->isdis())
            section.addcd(CoreNode("VISIBLE", "0"));
        auto keys = SectionKeys::into(section, rate);
        displayKeys(keys, parameter);
        keys.digits("PLACE", place, unit->number, SectionKeys::ifNotAbsent);
        ++place;
        document.prplc({"PROGRAM", "DISPLAY", section.gettx()}, section, true);
    }
}
