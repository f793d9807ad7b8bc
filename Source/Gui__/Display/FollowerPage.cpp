#include "DisplayPage.h"

namespace {

class FollowerPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  EditMode: EVFs", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> followerPage(DisplayDesk& desk)
{
    return std::make_unique<FollowerPage>(desk);
}
