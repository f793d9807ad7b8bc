/*
 * Holds two pages: a list that orders, shows and hides the program's parameters, and an editor for
 * one of them. They're linked by desk.selIndex, which the list sets and the editor uses as the
 * index of the properties it reads and writes. The list redraws both columns in each cycle, and
 * finds out while drawing which row was hit; buttons and drags then act on that selection. The
 * editor binds four fields and eight text or number editors in setUp, and sends what changed in
 * each cycle. Each page leaves for the other through pass.event.
 */
#include "EditPage.h"

#include <algorithm>

namespace {

// Lists the program's parameters in two columns: shown parameters, and hidden parameters. The selected
// parameter can be dragged up and down, and to the other column.
class ParametersPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override
    {
        screen.write(DataLclz::sCprm_visiblelabel, shownColumn, 1, 0);
        screen.write(DataLclz::sCprm_invisiblelabel, hiddenColumn, 1, 0);
        selectors.reset(0, false, false, -1);
        // A drag from an earlier visit must not go on when the page opens again.
        drags = false;
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: PRMs");
        screen.clear(0, 0, firstRow, 49, 8);
        desk.upprm();
        // Releasing the pointer ends a drag. A new one begins in select, while the rows are drawn.
        drags = drags && desk.pointerDown;
        // Three rows are set aside: a dimY of 10 gives at most 7 lines. With 3 rows or fewer, the
        // loops don't run.
        const int lines = std::min(DisplayDesk::iCdimy, desk.dimY) - 3;
        for (int line = 0; line < lines; ++line)
            drawShown(pass, line);
        for (int line = 0; line < lines; ++line)
            drawHidden(pass, line);

        drawExit(pass);
        // Comes after the rows are drawn, because they set the selection and the start of the
        // drag. With dragY at 100, the parameter moves up at 93, but not yet at 94. A drag that
        // began in this cycle has no distance yet.
        if (presses(pass, 50, 1, " MVE UP ") || (drags && desk.currentY < dragY - moveDistance))
            move(true);
        if (presses(pass, 50, 2, " MVE DW ") || (drags && desk.currentY > dragY + moveDistance))
            move(false);
        // Without a valid selection, there is no parameter whose state could be read or changed.
        if (desk.selIndex >= 0 && desk.selIndex < parameters)
            drawSelected(pass);
    }

private:
    static constexpr int parameters = 16;
    static constexpr int firstRow = 2, shownColumn = 4, hiddenColumn = 39;
    // How many pixels a drag takes to move the parameter by a row, and to show or hide the parameter.
    static constexpr int moveDistance = 6, showDistance = 15;

    void select(int parameter)
    {
        desk.selIndex = parameter;
        // Only the call that begins a drag stores the pointer's place. Later calls during the drag
        // keep it, or the distance would start from zero each time.
        if (std::exchange(drags, true))
            return;
        dragX = desk.currentX;
        dragY = desk.currentY;
    }
    // Also copies the selection to selIndexAux, from which the ParameterPage takes the number in
    // its title. The copy is made when the selected parameter is drawn.
    bool isSelected(int parameter)
    {
        if (parameter != desk.selIndex)
            return false;
        desk.selIndexAux = parameter;
        return true;
    }

    void drawShown(const DisplayPass& pass, int line)
    {
        const int row = firstRow + line;
        const int parameter = desk.getpp(line, true);
        // A negative number means that the column has no parameter for this line, so what an
        // earlier cycle left there is erased.
        if (parameter < 0) {
            screen.clear(0, 0, row, 34, 1);
            return;
        }
        // Selecting comes before drawing, so a row is highlighted in the cycle in which it's hit.
        if (pass.y == row && pass.x >= shownColumn && pass.x <= 30)
            select(parameter);
        screen.write(CoreAnsx(parameter + 1) + ":", 0, row, 0);
        desk.drprm(shownColumn, row, line, 1, isSelected(parameter), true);
    }

    void drawHidden(const DisplayPass& pass, int line)
    {
        const int row = firstRow + line;
        const int parameter = desk.getpp(line, false);
        if (parameter < 0) {
            screen.clear(0, 34, row, 13, 1);
            return;
        }
        // The hit area covers the name, which is filled up to 8 characters, and one more column.
        if (pass.y == row && pass.x >= hiddenColumn && pass.x <= 47)
            select(parameter);
        screen.write(CoreAnsx(parameter + 1) + ":", 34, row, 0);
        screen.write(CoreButl::lpad_(desk.getpn(parameter), 8, ' '), hiddenColumn, row,
                     isSelected(parameter) ? 1 : 0);
    }

    void move(bool up)
    {
        // prmsw returns the parameter's new index, so the selection stays with the parameter that
        // moved.
        desk.selIndex = desk.prmsw(desk.selIndex, up);
        // The distance starts anew, so dragging on takes another 7 pixels for the next row.
        dragY = desk.currentY;
    }

    void drawSelected(DisplayPass& pass)
    {
        const At at(desk.selIndex);
        const bool isShown = engine.getbb(Property::parameterIsShown, at);
        // Counts towards the other column: to the right for a shown parameter, to the left for a
        // hidden one. With dragX at 100, a shown parameter is hidden at 116, but not at 115.
        const int distance = isShown ? desk.currentX - dragX : dragX - desk.currentX;
        if (presses(pass, 50, 3, isShown ? " INVIS  " : " VISIB  ") || (drags && distance > showDistance)) {
            engine.setbb(Property::parameterIsShown, !isShown, at);
            // Without this, the pointer's distance would remain from the old start. Now the
            // parameter returns after 16 pixels in the opposite direction.
            dragX = desk.currentX;
        }
        if (presses(pass, 50, 4, "  EDIT  "))
            pass.event = "PARM";
    }

    bool drags = false;
    int dragX = 0, dragY = 0;    // pointer's place when the drag began, or last moved the parameter
};

// Edits the settings of the parameter that is selected on the ParametersPage.
class ParameterPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        nameFields();
        const At at(desk.selIndex);
        // One for each number from assignment to inputB.
        begin(4);
        choice(assignment, {10, 4, 7}, DataLclz::sCprm2prelabel, assignments,
               {Property::parameterControl, at});
        function(functionField, {40, 4, 15}, {Property::parameterFunction, at});
        // Each input has three properties: the input itself, whether it's a constant, and the
        // constant's value.
        input(inputA, {10, 5, 7}, {Property::parameterA, at}, Property::parameterAIsConstant,
              Property::parameterAConstant);
        input(inputB, {40, 5, 7}, {Property::parameterB, at}, Property::parameterBIsConstant,
              Property::parameterBConstant);

        editors.reset(fieldCount);
        define(label, 10, 2, 8, false, engine.getbs(Property::parameterLabel, at));
        define(unit, 40, 2, 3, false, engine.getbs(Property::parameterUnit, at));
        define(before, 10, 7, 3, true, orNone(engine.getbs(Property::parameterPrefix, at)));
        define(behind, 40, 7, 3, true, orNone(engine.getbs(Property::parameterSuffix, at)));
        for (int i = 0; i < std::ssize(limits); ++i) {
            const auto field = editors.gettx(numbers + i);
            // Even numbers go to the left and odd ones to the right, two in a row: number 3 stands
            // in column 40 of row 9.
            field->defne(0, 1, i % 2 == 0 ? 10 : 40, 8 + i / 2, 15, false, CoreDsed::decimal);
            field->setvd(engine.getbd(limits[i], at));
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle(CoreAnsx("  EditMode: PARM ") + (desk.selIndexAux + 1), 48);
        drawFields(pass);
        send(fields);

        editors.focus(pass.x, pass.y, desk.pointerDown);
        editors.draw_();
        takeText(label, Property::parameterLabel);
        takeText(unit, Property::parameterUnit);
        // An empty prefix or suffix is sent as empty text, and then shown as "No". The word is put
        // into the field after the text was taken, so this step itself doesn't send it.
        for (const auto& [field, id] :
             {std::pair{before, Property::parameterPrefix}, {behind, Property::parameterSuffix}})
            if (takeText(field, id) == "")
                editors.gettx(field)->setvs(orNone(""));
        takeNumbers();
        if (presses(pass, 50, 0, "  PRMs  "))
            pass.event = "PRMS";
    }

private:
    enum { assignment, functionField, inputA, inputB };
    // The order has to match the labels in nameFields: minimum to the left of maximum, and the
    // bar's limits a row below. Both setUp and takeNumbers go through this list.
    static constexpr std::array limits{Property::parameterMinimum, Property::parameterMaximum,
                                       Property::barMinimum, Property::barMaximum};
    // The limits come last, from number 4 on, so fieldCount is 8 and grows with the list.
    enum { label, unit, before, behind, numbers, fieldCount = numbers + limits.size() };
    // The empty text stands for no control. The others are the control's number as text, counted
    // from 1; the MIDI page compares the same property with such texts.
    static inline const std::array<CoreAnsx, DataLclz::iCprm2prelabel> assignments{"",  "1", "2", "3", "4",
                                                                                   "5", "6", "7", "8"};

    static CoreAnsx orNone(const CoreAnsx& text) { return text == "" ? "No" : text; }

    void nameFields()
    {
        writeLabels({{DataLclz::sCprm2labellabel, 0, 2},
                     {DataLclz::sCprm2unitlabel, 30, 2},
                     {DataLclz::sCprm2prelabellabel, 0, 4},
                     {DataLclz::sCfun_funlabel, 30, 4},
                     {DataLclz::sCfun_alabel, 0, 5},
                     {DataLclz::sCfun_blabel, 30, 5},
                     {DataLclz::sCprm2preunitlabel, 0, 7},
                     {DataLclz::sCprm2postunitlabel, 30, 7},
                     {DataLclz::sCprm2minlabel, 0, 8},
                     {DataLclz::sCprm2maxlabel, 30, 8},
                     {DataLclz::sCprm2barminlabel, 0, 9},
                     {DataLclz::sCprm2barmaxlabel, 30, 9}});
    }

    void define(int field, int column, int row, int width, bool whole, const CoreAnsx& text)
    {
        editors.gettx(field)->defne(0, 1, column, row, width, whole, CoreDsed::text);
        editors.gettx(field)->setvs(text);
    }

    // Returns the field's text. Sends it first if the user has changed it.
    CoreAnsx takeText(int field, Property::Text id)
    {
        // Trimmed, so blanks around a text neither reach the engine nor keep it from counting as
        // empty.
        const CoreAnsx text = editors.gettx(field)->getvs().Trim();
        if (editors.gettx(field)->ischg())
            engine.setbs(id, text, At(desk.selIndex));
        return text;
    }

    void takeNumbers()
    {
        // Sends each changed limit by itself; the index links the editor with its property.
        for (int i = 0; i < std::ssize(limits); ++i)
            if (const auto field = editors.gettx(numbers + i); field->ischg())
                engine.setbd(limits[i], field->getvd(), At(desk.selIndex));
    }
};

}

std::unique_ptr<DisplayPage> parametersPage(DisplayDesk& desk)
{
    return std::make_unique<ParametersPage>(desk);
}

std::unique_ptr<DisplayPage> parameterPage(DisplayDesk& desk)
{
    return std::make_unique<ParameterPage>(desk);
}
