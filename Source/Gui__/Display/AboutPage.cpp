#include "CoreLog_.h"
#include "DisplayPage.h"

namespace {

class AboutPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass& pass) override
    {
        drawTitle(CoreAnsx("  AboutPage      ") + CoreLog_::sCproductn + " " + CoreLog_::sCversion_);
        drawExit(pass, "MAST");
    }
};

}

std::unique_ptr<DisplayPage> aboutPage(DisplayDesk& desk)
{
    return std::make_unique<AboutPage>(desk);
}
