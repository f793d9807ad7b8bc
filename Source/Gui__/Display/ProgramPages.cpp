#include "DisplayPage.h"

namespace {

class ProgramPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  ProgMode", 0, 0, 1); }
};

class SimpleProgramPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  ProgMode", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> programPage(DisplayDesk& desk)
{
    return std::make_unique<ProgramPage>(desk);
}

std::unique_ptr<DisplayPage> simpleProgramPage(DisplayDesk& desk)
{
    return std::make_unique<SimpleProgramPage>(desk);
}
