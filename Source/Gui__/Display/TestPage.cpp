#include "CoreButl.h"
#include "DisplayPage.h"

namespace {

// A stress test: loads one program after another.
class TestPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override
    {
        writeLabels({{"Current:", 0, 1}, {"Period :", 0, 2}, {"Cycle  :", 0, 3}});
        selectors.reset(2, true, true, 1);
        selectors.gettx(0)->defne(0, valueColumn, 2, 7, "", true, -1);
        selectors.gettx(0)->setrg(1, 100000, period);
        selectors.gettx(1)->defne(0, valueColumn, 3, 7, "", true, -1);
        selectors.gettx(1)->setrg(1, 400, lastProgram);
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  TestMode: Stress");
        selectors.focus(pass.x, pass.y, desk.pointerDown);
        selectors.draw_();
        const CoreAnsx current = CoreAnsx(pass.program) + "/" + engine.getbs(Property::programName);
        screen.write(current.SubString(1, 32), valueColumn, 1, 0);
        period = CoreButl::toint(selectors.gettx(0)->getvl());
        lastProgram = CoreButl::toint(selectors.gettx(1)->getvl());
        if (--passesLeft < 1) {
            passesLeft = period;
            const int next = pass.program < lastProgram ? pass.program + 1 : 1;
            desk.loadProgram(pass, engine.getbi(Property::nextSlot, At(next, 1)), "TEST", "READPROGRAM");
            desk.notify(HostNotification::loadBegins);
        }
        drawExit(pass, "MAST");
    }

private:
    static constexpr int valueColumn = 12;

    int period = 10;    // passes between two loads
    int passesLeft = 10;
    int lastProgram = 2000;    // after this program, the test begins again
};

}

std::unique_ptr<DisplayPage> testPage(DisplayDesk& desk)
{
    return std::make_unique<TestPage>(desk);
}
