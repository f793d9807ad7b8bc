#include "CFrame.h"
#include "COptionMenu.h"
#include "Glyphs.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <gtest/gtest.h>
#include <optional>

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

    // Opens the menu with a press at its corner, then feeds these inputs to it.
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

constexpr double row = 18, first = 113;    // height of an entry, and middle of the first one

}

TEST_F(Menus, aChoiceInASubMenuIsReportedByTheMenuThatWasOpened)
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

TEST_F(Menus, nothingIsReportedWithoutAChoice)
{
    const std::vector<CInput> hands[] = {
        {release(100, 100)},                                      // the end of the click that opened the menu
        {release(100, 100), press(300, 20), release(300, 20)},    // a click outside the menu
        {move(120, first + row), release(120, first + row)},      // a separator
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

TEST_F(Menus, theSecondClickOfADoubleClickPressesNothingBelowTheMenu)
{
    struct : CView {
        using CView::CView;
        CMouseEventResult onMouseDown(const CPoint&, long) override
        {
            ++presses;
            return kMouseEventHandled;
        }
        int presses = 0;
    } below({0, 0, 400, 300});
    frame.addView(&below);
    popUp({move(120, first), release(120, first)});
    for (const double y : {first + 1, first + row}) {
        frame.handle(press(120, y));
        frame.handle(release(120, y));
    }
    EXPECT_EQ(below.presses, 1);
}

namespace {

// A menu of programs in categories, on a screen as large as a small notebook's. The test looks for the
// entries in the picture, as a user does.
struct ProgramMenu : testing::Test {
    void fill(int categories, int programsInEach)
    {
        for (int i = 0; i < categories; ++i) {
            auto* programs = new COptionMenu({}, nullptr, 0);
            programs->setNbItemsPerColumn(16);
            for (int j = 0; j < programsInEach; ++j)
                programs->addEntry(program(i, j));
            root.addEntry(programs, category(i));
        }
        root.setNbItemsPerColumn(16);
        frame.addView(&root);
    }
    static std::string numbered(const char* text, int number)
    {
        char buffer[40];
        std::snprintf(buffer, sizeof buffer, "%s%04d", text, number);
        return buffer;
    }
    static std::string category(int i) { return numbered("Category ", i); }
    static std::string program(int i, int j) { return numbered("A warm room ", i * 5000 + j); }

    // Returns the middle of a text in the picture, or nothing if the text doesn't show.
    std::optional<CPoint> find(const std::string& text)
    {
        const Picture& seen = frame.picture();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < seen.height(); ++y)
            for (int x = 0; x < seen.width(); ++x)
                pixels.push_back(seen.pixel(x, y));
        const int width = Glyphs::width * int(text.size());
        std::vector<int> lit, dark;    // offsets from the top left corner, which is dark in every glyph
        for (int y = 0; y < Glyphs::height; ++y)
            for (int x = 0; x < width; ++x)
                (Glyphs::lit(text[x / Glyphs::width], x % Glyphs::width, y) ? lit : dark)
                    .push_back(y * seen.width() + x);
        const auto isAt = [&](int left, int top) {
            const uint32_t* corner = &pixels[top * seen.width() + left];
            return std::ranges::all_of(lit, [&](int place) { return corner[place] != *corner; }) &&
                   std::ranges::all_of(dark, [&](int place) { return corner[place] == *corner; });
        };
        for (int top = 0; top + Glyphs::height <= seen.height(); ++top)
            for (int left = 0; left + width <= seen.width(); ++left)
                if (isAt(left, top))
                    return CPoint{left + width / 2.0, top + 6.0};
        return {};
    }

    void go(const CPoint& to)
    {
        const CPoint from = hand;
        for (const CPoint& stop : {CPoint{from.x + 4, from.y}, to}) {
            const CPoint start = hand;
            const double way = std::hypot(stop.x - start.x, stop.y - start.y);
            for (double gone = 0; gone < way; gone += 12) {
                hand = {start.x + (stop.x - start.x) * gone / way, start.y + (stop.y - start.y) * gone / way};
                next.push_back({CInput::move, hand});
            }
            hand = stop;
            next.push_back({CInput::move, hand});
        }
    }
    void click()
    {
        next.push_back({CInput::press, hand, kLButton});
        next.push_back({CInput::release, hand});
    }

    std::string choose(const std::string& category, const std::string& program)
    {
        hand = {600, 300};
        next.clear();
        bool opened = false;
        int looks = 0;
        frame.menuInput = [&](CInput& input) {
            if (next.empty()) {
                if (++looks > 200)
                    return false;
                if (const auto place = find(program)) {
                    go(*place);
                    click();
                } else if (const auto entry = find(category); entry && !opened) {
                    go(*entry);
                    if (looks > 1)    // the pointer alone hasn't opened the sub-menu
                        click();
                    opened = looks > 1;
                } else if (const auto others = find(program.substr(0, 12))) {
                    go(*others);
                    next.push_back({.kind = CInput::wheel, .where = hand, .distance = -7});
                } else
                    return false;
            }
            input = next.front();
            next.pop_front();
            return true;
        };
        root.onMouseDown({}, kLButton);
        int index = -1;
        const COptionMenu* menu = root.getLastItemMenu(index);
        return menu ? menu->getEntry(index) : "";
    }

    CFrame frame{{0, 0, 1280, 800}, nullptr, nullptr};
    COptionMenu root{{600, 300, 600, 300}, nullptr, 2000};
    CPoint hand;
    std::deque<CInput> next;
};

}

TEST_F(ProgramMenu, choosesTheProgramUnderThePointerHoweverManyThereAre)
{
    const struct {
        int categories, programsInEach;
    } cases[] = {{5, 150}, {300, 17}, {1, 5000}};
    for (const auto& [categories, programs] : cases) {
        SCOPED_TRACE(programs);
        fill(categories, programs);
        for (int i = 0; i < categories; i += std::max(1, categories - 1) / 3 + 1)
            for (int j = 0; j < programs; j += std::max(1, (programs - 1) / 3))
                EXPECT_EQ(choose(category(i), program(i, j)), program(i, j));
        root.removeAllEntry();
        frame.removeView(&root, false);
    }
}
