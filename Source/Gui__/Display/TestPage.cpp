#include "DisplayPage.h"

namespace {

class TestPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  TestMode: Stress", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> testPage(DisplayDesk& desk)
{
    return std::make_unique<TestPage>(desk);
}
