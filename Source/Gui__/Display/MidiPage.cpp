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
        editors.reset(slots);
        for (int slot = 0; slot < slots; ++slot) {
            const int row = firstRow + slot;
            desk.label("", DataLclz::sCmidimixlabel + CoreAnsx(slot + 1) + ":", 0, row);
            engine.setbh(Property::lookUpMidi, static_cast<short>(slot));
            editors.gettx(slot)->defne(0, 1, controllerColumn, row, 3, true, CoreDsed::integer);
            editors.gettx(slot)->setvi(engine.getbi(Property::midiNumber));
            screen.write(parameterOf(slot), 38, row, 0);
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  MidiMode", DisplayDesk::iCdimx);
        screen.write("BPM: " + CoreAnsx(engine.getbd(Property::tempo)).SubString(1, 5), 35, 0, 1);
        desk.upprm();
        editors.focus(pass.x, pass.y, desk.pointerDown);
        editors.draw_();
        const bool receives = engine.getbb(Property::midiArrived);
        screen.write(receives ? "IN" : "  ", 0, 1, receives ? 1 : 0);
        for (int slot = 0; slot < slots; ++slot)
            drawSlot(pass, slot);
        drawSaveSettings(pass, "MIDI");
    }

private:
    static constexpr int slots = 8, firstRow = 2;
    static constexpr int controllerColumn = 8, channelColumn = 16, valueColumn = 24;

    // Returns the name of the first shown parameter that belongs to the slot's control.
    CoreAnsx parameterOf(int slot)
    {
        constexpr int parameters = 16;
        for (int i = 0; i < parameters; ++i)
            if (const At at(i); engine.getbb(Property::parameterIsShown, at) &&
                                engine.getbs(Property::parameterControl, at) == CoreAnsx(slot + 1))
                return engine.getbs(Property::parameterLabel, at).SubString(1, 10);
        return "(-)";
    }

    void drawSlot(const DisplayPass& pass, int slot)
    {
        const int row = firstRow + slot;
        const auto field = editors.gettx(slot);
        if (field->ischg())
            engine.setbh(Property::mapMidi, static_cast<short>(slot), At(field->getvi()));

        engine.setbh(Property::lookUpMidi, static_cast<short>(slot));    // the next reads are about this slot
        const bool learns = engine.getbb(Property::midiLearns);
        field->setvi(engine.getbi(Property::midiNumber));
        screen.write(CoreButl::rpad_(engine.getbi(Property::midiChannel), 3, ' '), channelColumn, row, 0);
        screen.write(CoreButl::rpad_(engine.getbi(Property::midiValue), 3, ' '), valueColumn, row, 0);
        if (desk.drtb2(32, row, "<", " ", learns, pass.x, pass.y))
            engine.setbh(Property::mapMidi, static_cast<short>(slot), At(-1));
        screen.write(learns ? "->" : "   ", 4, row, 0);
    }
};

}

std::unique_ptr<DisplayPage> midiPage(DisplayDesk& desk)
{
    return std::make_unique<MidiPage>(desk);
}
