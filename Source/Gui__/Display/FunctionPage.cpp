#include "DisplayPage.h"

namespace {

class FunctionPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  EditMode: FUNs", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> functionPage(DisplayDesk& desk)
{
    return std::make_unique<FunctionPage>(desk);
}
