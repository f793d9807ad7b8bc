#include "CFrame.h"
#include "COptionMenu.h"

#include <gtest/gtest.h>

namespace {

struct Menus : testing::Test, CControlListener {
    void valueChanged(CControl* control) override
    {
        EXPECT_EQ(control, &root);
        ++told;
    }

    void SetUp() override
    {
        root.addEntry("Save");
        root.addEntry("-");
        root.addEntry(programs, "Programs");
        for (const char* name : {"Room", "Plate", "-Tube", "Echo"})
            programs->addEntry(name);
        frame.addView(&root);
    }

    // Opens the menu with a press at its corner, and lets the hand do the rest.
    void popUp(std::vector<CInput> hand)
    {
        frame.menuInput = [&, next = 0u](CInput& input) mutable {
            if (next == hand.size())
                return false;
            input = hand[next++];
            return true;
        };
        EXPECT_EQ(root.onMouseDown({}, kLButton), kMouseEventHandled);
    }

    static CInput move(double x, double y) { return {CInput::move, {x, y}, kLButton}; }
    static CInput press(double x, double y) { return {CInput::press, {x, y}, kLButton}; }
    static CInput release(double x, double y) { return {CInput::release, {x, y}}; }

    CFrame frame{{0, 0, 400, 300}, nullptr, nullptr};
    COptionMenu root{{100, 100, 100, 100}, this, 2000, 1153};
    COptionMenu* programs = new COptionMenu({}, nullptr, 2001, 1153);
    int told = 0;
};

constexpr double row = 18, first = 113;    // the middle of the first entry

}

TEST_F(Menus, aChoiceInASubMenuIsToldByTheMenuThatWasOpened)
{
    const double subMenu = 100 + 4 + 18 + 8 * 6 + 16 + 20;
    popUp({release(100, 100), move(120, first + 2 * row), move(subMenu, first + 2 * row),
           move(subMenu, first + 5 * row), press(subMenu, first + 5 * row),
           release(subMenu, first + 5 * row)});
    int index = 0;
    EXPECT_EQ(root.getLastItemMenu(index), programs);
    EXPECT_EQ(index, 3);
    EXPECT_EQ(root.getLastResult(), 3);
    EXPECT_EQ(told, 1);
}

TEST_F(Menus, nothingIsToldWithoutAChoice)
{
    const std::vector<CInput> hands[] = {
        {release(100, 100)},                                            // the click that opened it
        {release(100, 100), press(300, 20), release(300, 20)},          // beside it
        {move(120, first + row), release(120, first + row)},            // a separator
        {move(120, first + 2 * row), release(120, first + 2 * row)},    // a sub-menu
    };
    for (const auto& hand : hands) {
        popUp({move(120, first), release(120, first)});
        EXPECT_EQ(root.getLastResult(), 0);
        EXPECT_EQ(std::exchange(told, 0), 1);
        popUp(hand);
        EXPECT_EQ(root.getLastResult(), -1);
        EXPECT_EQ(told, 0);
    }
}
