#include "EditPage.h"

#include <algorithm>

namespace {

// Edits the settings of the program as a whole.
class GlobalPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        nameFields();
        begin(fieldCount);
        number<double>(padIn, {10, 1, 5, DataLclz::sCunitdb}, {-40, 40}, {Property::gainPadIn}, decibels());
        number<double>(padOut, {10, 2, 5, DataLclz::sCunitdb}, {-40, 40}, {Property::gainPadOut}, decibels());
        number<long>(period, {10, 3, 5, DataLclz::sCunitms},
                     {engine.getbb(Property::isUp) ? 0.046 : 0.25, longestPeriod}, {Property::programRate},
                     {.show = [](long time) { return std::min(milliseconds().show(time), longestPeriod); },
                      .take = milliseconds().take});
        choice<bool>(hasOwnPeriod, {10, 4, 9}, DataLclz::sCgeneoffon, {Property::ownProgramRate});
        choice<double>(smoothing, {10, 5, 8}, DataLclz::sCglobsmooth, {Property::smoothing});
        number<double>(feedback, {42, 1, 6, DataLclz::sCunitpc}, {0, 100}, {Property::feedback}, percent());
        source(feedbackSource, {42, 2, 8}, {Property::feedbackSource}, fullStrength);
        number<long>(ahead, {42, 3, 5, DataLclz::sCunitms},
                     {0, engine.getbd(Property::ahead) * DisplayDesk::dC1000divisr}, {Property::lookAhead},
                     milliseconds());
        number<double>(dry, {42, 4, 5, DataLclz::sCunitdb}, {-192.5, 0}, {Property::dry}, decibels());
        source(drySource, {42, 5, 8}, {Property::drySource}, fullStrength);
        for (int control = 0; control < controls; ++control)
            choice<bool>(controlStates + control, {columnOf(control), 8, 5}, DataLclz::sCgeneoffon,
                         {Property::controlIsUsed, At(control)});
        for (int control = 0; control < controls; ++control)
            number<double>(controlValues + control, {columnOf(control), 9, 5}, {-1, 1},
                           {Property::livePosition, At(control)},
                           {.show = [](double share) { return 2 * share - 1; }, .take = {}});
        source(aheadSource, {10, 11, 8}, {Property::lookAheadSource});
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: Global");
        drawFields(pass);
        send(some(padIn, 2));
        sendPeriod();
        if (fields[smoothing]->ischg())
            setSmoothing(pass);
        send(some(feedback, drySource - feedback + 1));
        for (int control = 0; control < controls; ++control)
            sendControl(control);
        fields[aheadSource].send();
        drawExit(pass);
    }

private:
    static constexpr int controls = 8;
    static constexpr const char* fullStrength = "ON";
    static constexpr double longestPeriod = 200;
    enum {
        padIn,
        padOut,
        period,
        hasOwnPeriod,
        smoothing,
        feedback,
        feedbackSource,
        ahead,
        dry,
        drySource,
        controlStates,
        controlValues = controlStates + controls,
        aheadSource = controlValues + controls,
        fieldCount
    };
    static int columnOf(int control) { return 4 + 7 * control; }

    void nameFields()
    {
        writeLabels({{DataLclz::sCglobgainpadinlabel, 0, 1},
                     {DataLclz::sCglobgainpadoutlabel, 0, 2},
                     {DataLclz::sCglobprogramratelabel, 0, 3},
                     {DataLclz::sCglobprogramratestatuslabel, 0, 4},
                     {DataLclz::sCglobsmoothlabel, 0, 5},
                     {DataLclz::sCglobfeedbackfactorlabel, 30, 1},
                     {DataLclz::sCglobfeedbacksourcelabel, 30, 2},
                     {DataLclz::sCgloblookaheadlabel, 30, 3},
                     {DataLclz::sCglobgaindryfactorlabel, 30, 4},
                     {DataLclz::sCglobgaindrysourcelabel, 30, 5}});
        for (int control = 0; control < controls; ++control)
            screen.write(DataLclz::sCglobmixlabel + CoreAnsx(control + 1), columnOf(control), 7, 0);
        writeLabels({{DataLclz::sCglobstatuslabel, 0, 8},
                     {DataLclz::sCglobvaluelabel, 0, 9},
                     {DataLclz::sCgloblookaheadsourcelabel, 0, 11}});
    }

    // The engine rounds and limits the period, so the field is loaded again.
    void sendPeriod()
    {
        const bool turned = fields[period]->ischg(), switched = fields[hasOwnPeriod]->ischg();
        if (!turned && !switched)
            return;
        fields[hasOwnPeriod].send();
        if (fields[hasOwnPeriod]->getel() != 0)
            fields[period].send();
        fields[period].load();
    }

    // Reading `applySmoothing` applies the curve. If it returns false, the program has to be loaded again.
    void setSmoothing(DisplayPass& pass)
    {
        const int curve = fields[smoothing]->getel() - 1;
        if (curve != CoreButl::toint(engine.getbd(Property::smoothing)) - 1 &&
            !engine.getbb(Property::applySmoothing, At(curve)))
            desk.loadProgram(pass, pass.program, "GLOB", "READPROGRAM");
    }

    void sendControl(int control)
    {
        const Field& state = fields[controlStates + control];
        const Field& value = fields[controlValues + control];
        const bool stateChanged = state->ischg();
        if (value->ischg() || stateChanged)
            engine.setbd(state->getel() != 0 ? Property::valid : Property::stored, value->getvl(),
                         At(control));
    }
};

}

std::unique_ptr<DisplayPage> globalPage(DisplayDesk& desk)
{
    return std::make_unique<GlobalPage>(desk);
}
