/*
 * Shows eight controls in rows, each with its MIDI controller number, channel, value and the
 * parameter that it moves. The engine is asked in two steps: setting Property::lookUpMidi picks a
 * control, and the MIDI reads that follow are about that control. The lookup therefore has to be
 * repeated before each group of reads. Typed numbers and presses on "<" go back through
 * Property::mapMidi.
 */
#include "CoreButl.h"
#include "DisplayPage.h"

namespace {

// Assigns MIDI controllers to the program's controls.
class MidiPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override
    {
        selectors.reset(0, false, false, -1);
        desk.label("", DataLclz::sCmidictrlabel, controllerColumn, 1);
        desk.label("", DataLclz::sCmidichlabel, channelColumn, 1);
        desk.label("", DataLclz::sCmidivaluelabel, valueColumn, 1);
        editors.reset(controls);
        for (int control = 0; control < controls; ++control) {
            const int row = firstRow + control;
            desk.label("", DataLclz::sCmidimixlabel + CoreAnsx(control + 1) + ":", 0, row);
            // Picks the control that the read of midiNumber below refers to.
            engine.setbh(Property::lookUpMidi, static_cast<short>(control));
            editors.gettx(control)->defne(0, 1, controllerColumn, row, 3, true, CoreDsed::integer);
            editors.gettx(control)->setvi(engine.getbi(Property::midiNumber));
            // Written during setUp alone; cycle doesn't look for the parameter again.
            screen.write(parameterOf(control), 38, row, 0);
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  MidiMode", DisplayDesk::iCdimx);
        // Cuts the tempo to five characters: 120.123 becomes "120.1".
        screen.write("BPM: " + CoreAnsx(engine.getbd(Property::tempo)).SubString(1, 5), 35, 0, 1);
        desk.upprm();
        editors.focus(pass.x, pass.y, desk.pointerDown);
        editors.draw_();
        const bool receives = engine.getbb(Property::midiArrived);
        // Two blanks erase an "IN" from an earlier cycle.
        screen.write(receives ? "IN" : "  ", 0, 1, receives ? 1 : 0);
        for (int control = 0; control < controls; ++control)
            drawControl(pass, control);
        drawSaveSettings(pass, "MIDI");
    }

private:
    static constexpr int controls = 8, firstRow = 2;
    static constexpr int controllerColumn = 8, channelColumn = 16, valueColumn = 24;

    // Returns the name of the first shown parameter that belongs to the control.
    CoreAnsx parameterOf(int control)
    {
        constexpr int parameters = 16;
        // Controls count from 0 here, but the property holds texts that count from 1: control 0
        // looks for "1". If several shown parameters match, the lowest index wins, and its label
        // is cut to 10 characters.
        for (int i = 0; i < parameters; ++i)
            if (const At at(i); engine.getbb(Property::parameterIsShown, at) &&
                                engine.getbs(Property::parameterControl, at) == CoreAnsx(control + 1))
                return engine.getbs(Property::parameterLabel, at).SubString(1, 10);
        return "(-)";
    }

    void drawControl(const DisplayPass& pass, int control)
    {
        const int row = firstRow + control;
        const auto field = editors.gettx(control);
        // A typed number has to be sent before setvi below refills the field from the engine, or
        // it would be lost.
        if (field->ischg())
            engine.setbh(Property::mapMidi, static_cast<short>(control), At(field->getvi()));

        engine.setbh(Property::lookUpMidi, static_cast<short>(control));    // for the next reads
        const bool learns = engine.getbb(Property::midiLearns);
        // Refilled in each cycle, so the field also follows a number that changes in the engine.
        field->setvi(engine.getbi(Property::midiNumber));
        screen.write(CoreButl::rpad_(engine.getbi(Property::midiChannel), 3, ' '), channelColumn, row, 0);
        screen.write(CoreButl::rpad_(engine.getbi(Property::midiValue), 3, ' '), valueColumn, row, 0);
        // Sends -1 in place of a controller number. The state was read above, so the row shows the
        // effect from the next cycle on.
        if (desk.drtb2(32, row, "<", " ", learns, pass.x, pass.y))
            engine.setbh(Property::mapMidi, static_cast<short>(control), At(-1));
        screen.write(learns ? "->" : "   ", 4, row, 0);
    }
};

}

std::unique_ptr<DisplayPage> midiPage(DisplayDesk& desk)
{
    return std::make_unique<MidiPage>(desk);
}
