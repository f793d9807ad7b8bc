#include "DisplayPage.h"

namespace {

class EnvelopePage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  EditMode: ENVs", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> envelopePage(DisplayDesk& desk)
{
    return std::make_unique<EnvelopePage>(desk);
}
