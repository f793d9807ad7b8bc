/*
 * Lets the user edit the texts of the loaded program, and choose a slot to overwrite or delete.
 * Each cycle first takes typed texts into the engine, then reads the chosen bank and slot, and
 * then handles the buttons, so a new name shows in the same cycle. Moving, deleting and saving are
 * handed to desk.command as a list of named values, where NEXTSTEP tells the operation. Two
 * numbers have to be kept apart: pass.program is the loaded program, and chosen is the slot that
 * the selectors point to.
 */
#include "CoreButl.h"
#include "DisplayPage.h"

namespace {

// Renames the loaded program, moves it to another slot, saves it under another name, and deletes programs.
class MemoryPage : public DisplayPage {
public:
    // Prepares the texts "0 " to "99 ", which both selectors offer.
    explicit MemoryPage(DisplayDesk& desk) : DisplayPage(desk)
    {
        for (size_t i = 0; i < numbers.size(); ++i)
            numbers[i] = CoreAnsx(static_cast<int>(i)) + " ";
    }

    void setUp(DisplayPass&) override
    {
        writeLabels({{DataLclz::sCmemobanklabel, 0, 2},
                     {DataLclz::sCmemomemorylabel, 0, 3},
                     {DataLclz::sCmemonamelabel, 0, 5},
                     {DataLclz::sCmemocatlabel, 0, 6},
                     {"/", 12, 6},
                     {"/", 18, 6},
                     {DataLclz::sCmemodesclabel, 0, 7}});

        selectors.reset(2, true, true, 1);
        selectors.gettx(slot)->defne(0, 8, 3, 2, "", false, -1);
        selectors.gettx(slot)->setel(numbers, desk.programSlot);
        selectors.gettx(bank)->defne(0, 8, 2, 2, "", false, -1);
        selectors.gettx(bank)->setel(numbers, desk.programBank);

        newFileName = engine.getbs(Property::newProgramFile);
        editors.reset(fieldCount);
        // Defines a text editor and fills it in one step. It captures by reference, which is fine
        // as it's used within setUp alone.
        const auto define = [&](int field, int column, int row, int width, bool whole, const CoreAnsx& text) {
            editors.gettx(field)->defne(0, 1, column, row, width, whole, CoreDsed::text);
            editors.gettx(field)->setvs(text);
        };
        define(name, 8, 5, 16, false, engine.getbs(Property::programName));
        // The three categories stand in columns 8, 14 and 20, each 3 wide, which leaves columns 12
        // and 18 for the slashes.
        for (int i = 0; i < categoryCount; ++i)
            define(categories + i, 8 + 6 * i, 6, 3, true,
                   engine.getbs(Property::programCategory, At(i)).UpperCase());
        define(description, 8, 7, 32, false, engine.getbs(Property::programDescription));
        define(fileName, 8, 9, 32, false, newFileName);
        // The argument is true until the engine reports a changed name. From then on,
        // drawVersioning passes false, and adds the label and the button.
        editors.gettx(fileName)->movea(!engine.getbb(Property::nameChanged));
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: Memory");
        editors.focus(pass.x, pass.y, desk.pointerDown);
        editors.draw_();
        // Has to come before the names are read below, or a renamed program would show its old
        // name for another cycle.
        takeTexts(pass.program);

        selectors.focus(pass.x, pass.y, desk.pointerDown);
        selectors.draw_();
        desk.programBank = selectors.gettx(bank)->getel();
        desk.programSlot = selectors.gettx(slot)->getel();
        // Bank 2 and slot 5 give program 205. Bank 0 with slot 0 gives 0, which the buttons below
        // refuse to overwrite or delete.
        const int chosen = desk.programBank * 100 + desk.programSlot;
        const CoreAnsx chosenName = engine.getbs(Property::slotName, At(chosen));
        screen.clear(3, 14, 2, 32, 2);
        // The engine gives "0" as the name of an empty slot.
        screen.write(CoreButl::rpad_(chosenName == "0" ? DataLclz::sCmemoemptylabel : chosenName, 16, ' '),
                     14, 1, 2);
        drawProgram(chosen, engine.getbs(Property::programName));

        drawExit(pass);
        // Needs a loaded program and a different target. The press is tested first, so presses is
        // called in each cycle, whatever the slots are.
        if (presses(pass, 50, 2, " OVWRTE ") && chosen != pass.program && pass.program != 0 && chosen != 0)
            moveTo(pass, chosen);
        // The program page has "EDIT" here: whoever soon presses there again wants to go back.
        if (presses(pass, 50, 3, " DELETE ") && chosen != 0 && !pass.isNew)
            remove(pass, chosen);
        // Asked after takeTexts, so the file name can be edited from the cycle in which the
        // program is renamed.
        if (engine.getbb(Property::nameChanged))
            drawVersioning(pass);
    }

private:
    enum { slot, bank };    // numbers of the selectors
    static constexpr int categoryCount = 3;
    // The categories take three numbers, 1 to 3, so description is 4, fileName is 5, and there are
    // 6 fields.
    enum { name, categories, description = categories + categoryCount, fileName, fieldCount };

    // Returns the text of a field without the trailing blanks that an edited text has.
    CoreAnsx textOf(int field) const { return editors.gettx(field)->getvs().Trim(); }

    // Writes typed texts into the loaded program, and into the program's slot in the library.
    void takeTexts(int program)
    {
        // The name is kept twice, in the loaded program and in its library slot, and both have to
        // change together. The menus show names, so they're marked for a new scan.
        if (editors.gettx(name)->ischg()) {
            engine.setbs(Property::programName, textOf(name));
            engine.setbs(Property::slotName, textOf(name), At(program));
            desk.rescanMenus = true;
            editors.draw_();
        }
        for (int i = 0; i < categoryCount; ++i)
            if (const auto field = editors.gettx(categories + i); field->ischg()) {
                // Typed "pad" becomes "PAD" in the field, too, so that the field shows what is
                // stored.
                const CoreAnsx category = textOf(categories + i).UpperCase();
                field->setvs(category);
                engine.setbs(Property::programCategory, category, At(i));
                engine.setbs(Property::category, category, At(program, i));
                desk.rescanMenus = true;
            }
        if (editors.gettx(description)->ischg()) {
            engine.setbs(Property::programDescription, textOf(description));
            engine.setbs(Property::slotDescription, textOf(description), At(program));
        }
    }

    void moveTo(DisplayPass& pass, int chosen)
    {
        // The desk and the engine switch to the new number before the command is given. The old
        // number therefore comes from pass.program, not from the engine.
        desk.setsp(chosen, true, true);
        engine.setbi(Property::program, chosen);
        desk.command(pass, {{"OLDPROGRAM", pass.program},
                            {"NEWPROGRAM", chosen},
                            {"MOVED", DataLclz::sCgenmovedprint},
                            {"ACTION", "MEMO"},
                            {"NEXTSTEP", "OVERWRITEMEMORYLOC"}});
        desk.rescanMenus = true;
    }

    void remove(DisplayPass& pass, int chosen)
    {
        // Another program can simply be deleted. If the loaded one is deleted, a successor has to
        // be loaded in its place, so that command names both.
        if (chosen != pass.program) {
            desk.command(pass, {{"PROG", chosen},
                                {"DELETED", DataLclz::sCgendeletedprint},
                                {"ACTION", "MEMO"},
                                {"NEXTSTEP", "DELETEMEMORYLOC"}});
        } else {
            // Searches from the slot behind the deleted one: for 205 it starts at 206. Getting 205
            // back means that the search came round without finding another, and the last program
            // is kept.
            const int next = engine.getbi(Property::nextSlot, At(chosen + 1, 1));
            if (next == chosen)    // there is no other program
                return;
            desk.setsp(next, true, true);
            desk.command(pass, {{"OLDPROGRAM", chosen},
                                {"DELETED", DataLclz::sCgendeletedprint},
                                {"LOADED", DataLclz::sCgenloadedprint},
                                {"LOADING", DataLclz::sCgenloadingprint},
                                {"NEWPROGRAM", next},
                                {"ACTION", "MEMO"},
                                {"NEXTSTEP", "REPLACEMEMORYLOC"}});
        }
        desk.rescanMenus = true;
    }

    // A renamed program can be saved to a file of its own.
    void drawVersioning(DisplayPass& pass)
    {
        screen.write(DataLclz::sCmemonewnamelabel, 0, 9, 0);
        editors.gettx(fileName)->movea(false);
        // Keeps the typed name until the button is pressed, maybe many cycles later. Without
        // typing, the name that setUp got from the engine is used.
        if (editors.gettx(fileName)->ischg())
            newFileName = textOf(fileName);
        if (!presses(pass, 50, 9, " SAVEAS "))
            return;
        desk.command(pass, {{"SAVING", DataLclz::sCgensavingprint},
                            {"VERSIONINGNAME", newFileName},
                            {"ACTION", "PROG"},
                            {"NEXTSTEP", "VERSIONING"}});
        desk.rescanMenus = true;
    }

    // Filled once by the constructor, and not changed afterwards.
    std::array<CoreAnsx, 100> numbers;
    CoreAnsx newFileName;
};

}

std::unique_ptr<DisplayPage> memoryPage(DisplayDesk& desk)
{
    return std::make_unique<MemoryPage>(desk);
}
