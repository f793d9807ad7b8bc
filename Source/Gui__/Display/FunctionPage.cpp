#include "EditPage.h"
#include "Levels.h"

namespace {

// Edits the program's functions, each of which has two inputs.
class FunctionPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        writeLabels({{DataLclz::sCfun_alabel, 4, 1},
                     {DataLclz::sCfun_adblabel, 13, 1},
                     {DataLclz::sCfun_blabel, 22, 1},
                     {DataLclz::sCfun_bdblabel, 31, 1},
                     {DataLclz::sCfun_funlabel, 40, 1}});

        begin(units * fieldsOfUnit);
        for (int unit = 0; unit < units; ++unit) {
            const int row = firstRow + unit, first = unit * fieldsOfUnit;
            const At at(unit);
            desk.label("", CoreAnsx(unit + 1) + ":", 0, row);
            input(first + inputA, {4, row, 7}, {Property::functionA, at, Property::setFunctionA},
                  Property::functionAIsConstant, Property::functionAConstant);
            input(first + inputB, {22, row, 7}, {Property::functionB, at, Property::setFunctionB},
                  Property::functionBIsConstant, Property::functionBConstant);
            function(first + functionField, {40, row, 15}, {Property::function, at});
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: FUNs");
        drawFields(pass);
        send(fields);
        for (int unit = 0; unit < units; ++unit) {
            drawLevel(13, unit, Property::functionAIsConstant, Property::functionAConstant);
            drawLevel(31, unit, Property::functionBIsConstant, Property::functionBConstant);
        }
        drawExit(pass);
    }

private:
    static constexpr int units = 8, firstRow = 2;
    enum { inputA, inputB, functionField, fieldsOfUnit };

    // Draws the level of a constant in dB. The constant's range, −1 to 1, is treated as a gain from 0 to 1.
    void drawLevel(int column, int unit, Property::Flag isConstant, Property::Number constant)
    {
        const At at(unit);
        CoreAnsx level = ' ';
        if (engine.getbb(isConstant, at)) {
            level.sprintf("%4.1f", decibelsOf(engine.getbd(constant, at) * 0.5 + 0.5));
            level = "(" + level + ")";
        }
        screen.write(CoreButl::rpad_(level, 8, ' '), column, firstRow + unit, 0);
    }
};

}

std::unique_ptr<DisplayPage> functionPage(DisplayDesk& desk)
{
    return std::make_unique<FunctionPage>(desk);
}
