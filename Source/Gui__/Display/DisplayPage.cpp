#include "DisplayPage.h"

#include "CoreButl.h"

void DisplayPage::writeLabels(std::initializer_list<Label> labels)
{
    for (const Label& label : labels)
        screen.write(label.text, label.column, label.row, 0);
}

void DisplayPage::drawTitle(const CoreAnsx& text, int width)
{
    screen.write(CoreButl::rpad_(text, width, ' '), 0, 0, 1);
}

void DisplayPage::drawRate(int column)
{
    const CoreAnsx milliseconds = engine.getbl(10) * DisplayDesk::dC1000divisr;
    screen.write("RTE: " + milliseconds.SubString(1, 5) + DataLclz::sCunitms, column, 0, 1);
}

void DisplayPage::drawProgram(int number, const CoreAnsx& name)
{
    constexpr int descriptionLength = 32;
    const int row = desk.dimY - 2;
    const CoreAnsx title = CoreAnsx("  ") + number + " " + name.UpperCase() + "  ";
    const CoreAnsx description = "  " + engine.getbs(64).SubString(1, descriptionLength);
    screen.write(title, 0, row, 1);
    if (const int room = DisplayDesk::iCdimx - title.Length(); room > 0)
        screen.write(CoreButl::rpad_(description, room, ' '), title.Length(), row, 1);
}

bool DisplayPage::presses(const DisplayPass& pass, int column, int row, const CoreAnsx& button)
{
    return desk.drbtn(column, row, button, pass.x, pass.y) > 0;
}
