#include "DisplayPage.h"

namespace {

class ParametersPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  EditMode: PRMs", 0, 0, 1); }
};

class ParameterPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  EditMode: PARM ", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> parametersPage(DisplayDesk& desk)
{
    return std::make_unique<ParametersPage>(desk);
}

std::unique_ptr<DisplayPage> parameterPage(DisplayDesk& desk)
{
    return std::make_unique<ParameterPage>(desk);
}
