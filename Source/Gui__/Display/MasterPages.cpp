#include "DisplayPage.h"

namespace {

class MasterPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  MasterMode", 0, 0, 1); }
};

class SimpleMasterPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  MasterMode", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> masterPage(DisplayDesk& desk)
{
    return std::make_unique<MasterPage>(desk);
}

std::unique_ptr<DisplayPage> simpleMasterPage(DisplayDesk& desk)
{
    return std::make_unique<SimpleMasterPage>(desk);
}
