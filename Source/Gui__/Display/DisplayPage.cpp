/*
 * Draws the texts, buttons and scroll bar that pages of the display share. The helpers write into
 * cells of one screen buffer or let the desk draw a button, and recognise a press by its cell in
 * the pass. A button therefore reacts only in a pass that draws it. What a press causes goes into
 * the pass, as an event, a batch or a failure text, or straight to the engine.
 */
#include "DisplayPage.h"

#include "CoreButl.h"
#include "DisplayTexts.h"

void DisplayPage::writeLabels(std::initializer_list<Label> labels)
{
    for (const Label& label : labels)
        screen.write(label.text, label.column, label.row, 0);
}

void DisplayPage::drawTitle(const CoreAnsx& text, int width)
{
    // The blanks up to `width` overwrite what a longer title left in the row.
    screen.write(CoreButl::rpad_(text, width, ' '), 0, 0, 1);
}

void DisplayPage::drawUpdatePeriod(int column)
{
    // Only the first five characters are shown, so 1.33333 appears as 1.333.
    const CoreAnsx milliseconds = engine.getbl(Property::programRate) * DisplayDesk::dC1000divisr;
    screen.write("RTE: " + milliseconds.SubString(1, 5) + DataLclz::sCunitms, column, 0, 1);
}

void DisplayPage::drawSampleRate(int column)
{
    screen.write(CoreButl::lpad_(engine.getbi(Property::rate), 5, ' ') + DataLclz::sCunithz, column, 0, 1);
}

void DisplayPage::drawLoad(int column)
{
    screen.write("PRF:" + CoreButl::lpad_(engine.getbi(Property::load, At(0)), 3, ' ') + DataLclz::sCunitpc,
                 column, 0, 1);
}

void DisplayPage::drawMemory(int column)
{
    screen.write("MEM: " + engine.getbs(Property::readBytesText).SubString(1, 8), column, 0, 1);
}

void DisplayPage::drawProgram(int number, const CoreAnsx& name)
{
    constexpr int descriptionLength = 32;
    const int row = desk.dimY - 2;
    const CoreAnsx title = CoreAnsx("  ") + number + " " + capitals(name) + "  ";
    const CoreAnsx description =
        "  " + engine.getbs(Property::programDescription).SubString(1, descriptionLength);
    // The title comes first and the description gets the columns that remain. With `room` at zero
    // or less, the description is left out.
    screen.write(title, 0, row, 1);
    if (const int room = DisplayDesk::iCdimx - title.Length(); room > 0)
        screen.write(CoreButl::rpad_(description, room, ' '), title.Length(), row, 1);
}

void DisplayPage::drawExit(DisplayPass& pass, const char* event)
{
    if (presses(pass, 50, 0, "  EXIT  "))
        pass.event = event;
}

void DisplayPage::drawSaveProgram(DisplayPass& pass, int row, const char* event)
{
    if (presses(pass, 40, row, " SAVE   "))
        desk.command(
            pass, {{"SAVING", DataLclz::sCgensavingprint}, {"ACTION", event}, {"NEXTSTEP", "SAVEPROGRAM"}});
}

void DisplayPage::drawSaveSettings(DisplayPass& pass, const char* event)
{
    // The order of the conditions matters: settings are saved only on a press, and a successful
    // save ends here without an event.
    if (!presses(pass, 50, 1, "  SAVE  ") || desk.savem())
        return;
    pass.failure = "NOT SAVED " + CoreButl::getfn(engine.getbs(Property::setupFile), false);
    desk.command(pass, {{"ACTION", event}});
}

void DisplayPage::drawEconomy(const DisplayPass& pass, int column, int row)
{
    // The state read here is both drawn and inverted, so a press switches away from the state that
    // the button showed.
    const bool saves = engine.getbb(Property::economy);
    if (desk.drtbt(column, row, "ECONO ", "NORMAL", saves, pass.x, pass.y)) {
        engine.setbb(Property::economy, !saves);
        engine.setbh(Property::directAlgorithm, -1);
    }
}

bool DisplayPage::presses(const DisplayPass& pass, int column, int row, const CoreAnsx& button)
{
    return desk.drbtn(column, row, button, pass.x, pass.y) > 0;
}

int DisplayPage::drawScrollBar(const DisplayPass& pass, int column, int lastRow)
{
    screen.write(char{8}, column, 1, 0);
    for (int row = 2; row < lastRow; ++row)
        screen.write(char{7}, column, row, 0);
    screen.write(char{9}, column, lastRow, 0);
    // A press counts only at the two ends: with `lastRow` 12, row 1 gives −1, row 12 gives 1, and
    // rows 2 to 11 give 0.
    if (pass.x != column)
        return 0;
    return pass.y == 1 ? -1 : pass.y == lastRow ? 1 : 0;
}
