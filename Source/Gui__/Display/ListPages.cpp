#include "DisplayPage.h"

namespace {

class ListPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  ListMode", 0, 0, 1); }
};

class SimpleListPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override { selectors.reset(0, false, false, -1); }
    void cycle(DisplayPass&) override { screen.write("  ListMode", 0, 0, 1); }
};

}    // namespace

std::unique_ptr<DisplayPage> listPage(DisplayDesk& desk)
{
    return std::make_unique<ListPage>(desk);
}

std::unique_ptr<DisplayPage> simpleListPage(DisplayDesk& desk)
{
    return std::make_unique<SimpleListPage>(desk);
}
