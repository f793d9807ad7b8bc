#include "DisplayPage.h"

namespace {

class AboutPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  AboutPage      ", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> aboutPage(DisplayDesk& desk)
{
    return std::make_unique<AboutPage>(desk);
}
