/*
 * Lets the user edit two dynamics units side by side, one column of fields for each. When the page
 * is set up, each field is bound to an engine property at its unit's index and loaded from it.
 * Each pass then draws the fields and writes those that have changed. The fields of both units
 * share one list, in which a unit's fields are adjacent.
 */
#include "EditPage.h"

namespace {

class DynamicsPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        writeLabels({{DataLclz::sCdyn_inputsourcelabel, 0, 2},
                     {DataLclz::sCdyn_typelabel, 0, 3},
                     {DataLclz::sCdyn_tresholdsourcelabel, 0, 4},
                     {DataLclz::sCdyn_ratiosourcelabel, 0, 5},
                     {DataLclz::sCdyn_ratiocurvelabel, 0, 6},
                     {DataLclz::sCdyn_rangelimitlabel, 0, 7},
                     {DataLclz::sCdyn_gainpadfactorlabel, 0, 8}});

        // This must precede the field definitions, which fill the list and selectors made here.
        begin(units * fieldsOfUnit);
        for (int unit = 0; unit < units; ++unit) {
            // For unit 1, `column` is 25 and `first` is 7, so its `ratio` field has number 7 + 3 =
            // 10.
            const int column = 14 + 11 * unit, first = unit * fieldsOfUnit;
            const At at(unit);
            screen.write(CoreAnsx(unit + 1) + ":", column, 1, 0);
            source(first + input, {column, 2, 7}, {Property::dynamicsInput, at});
            choice<short>(first + type, {column, 3, 7}, DataLclz::sCdyn_type, {Property::expander, at});
            source(first + threshold, {column, 4, 7}, {Property::thresholdSource, at});
            source(first + ratio, {column, 5, 7}, {Property::ratioSource, at});
            choice<short>(first + curve, {column, 6, 7}, DataLclz::sCdyn_curve, {Property::ratioCurve, at});
            number<double>(first + range, {column, 7, 4, DataLclz::sCunitdb}, {0, 50},
                           {Property::rangeLimit, at});
            number<double>(first + makeUp, {column, 8, 4, DataLclz::sCunitdb}, {0, 50},
                           {Property::makeUpGain, at});
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: DYNs");
        drawFields(pass);
        // A unit's changed fields are all written before its `takeUpDynamics` is set, once however
        // many changed. An unchanged unit is left alone.
        for (int unit = 0; unit < units; ++unit)
            if (send(some(unit * fieldsOfUnit, fieldsOfUnit)))
                engine.setbv(Property::takeUpDynamics, At(unit));
        drawExit(pass);
    }

private:
    static constexpr int units = 2;
    // `fieldsOfUnit` must stay last, as its value is the count. Each number before it needs a
    // field in `setUp`, because sending visits them all.
    enum { input, type, threshold, ratio, curve, range, makeUp, fieldsOfUnit };
};

}

std::unique_ptr<DisplayPage> dynamicsPage(DisplayDesk& desk)
{
    return std::make_unique<DynamicsPage>(desk);
}
