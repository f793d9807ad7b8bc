/*
 * Tests how the frame shares out mouse, wheel and key input among the display, menus, the bypass
 * area and controls. A test sends input to the frame and then reads the raw records that arrived
 * in the fake effect, as hex text. Reading them also empties the list, so each check sees only
 * what came since the one before. Numbers in the records are 32-bit with the low byte first: 206
 * reads CE000000.
 */
#include "Controls.h"
#include "PanelRecords.h"
#include "PanelRig.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string hex(const std::string& bytes)
{
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    // The byte must be unsigned, or values from 128 on would give a negative index.
    for (unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

struct EditorFrame : Panel {
    // The grid has 58 columns of 6 pixels, (542 - 194) / 6, and 14 rows of 12, (221 - 53) / 12.
    void SetUp() override { frame->setmb({194, 53, 542, 221}, 6, 12); }

    // Returns the display's messages in hex, and pointer records with a "p" before them.
    std::vector<std::string> told()
    {
        std::vector<std::string> all;
        for (const auto& [id, bytes] : effect.takeWritten())
            all.push_back((id == PanelProperty::pointer ? "p" : "") + hex(bytes));
        return all;
    }
    std::string kindsTold()
    {
        std::string kinds;
        for (const std::string& each : told())
            if (each[0] != 'p')
                kinds += each[1];
        return kinds;
    }
};

}

TEST_F(EditorFrame, tellsTheDisplayOfAHeldPressUntilItsRelease)
{
    press(206.9, 77.2);
    // Fractions are cut off, so the press is at 206, 77. Its cell is column (206 - 194) / 6 = 2
    // and row (77 - 53) / 12 = 2.
    EXPECT_THAT(told(), ElementsAre("pCE0000004D00000001000000",
                                    "00000000FFFFFFFF0200000002000000CE0000004D00000000000000"));
    frame->idle();
    move(300, 78);
    frame->idle();
    // While the button is held, idle reports the pointer even if it hasn't moved: the first record
    // repeats the press. After the release, further calls of idle add nothing.
    EXPECT_THAT(told(), ElementsAre("pCE0000004D00000001000000", "p2C0100004E00000001000000"));
    release(301, 78);
    frame->idle();
    frame->idle();
    EXPECT_THAT(told(), ElementsAre("p2D0100004E00000000000000"));

    press(542, 100);    // the right edge lies outside of the display
    frame->idle();
    EXPECT_THAT(told(), IsEmpty());
}

TEST_F(EditorFrame, aPressInTheBypassAreaSwitchesBypassUnlessItHitsTheButton)
{
    frame->setm2({530, 210, 600, 240}, {580, 210, 620, 240});
    const struct {
        double x, y;
        const char* kinds;
    } cases[] = {{560, 220, "2"}, {535, 215, "02"}, {585, 220, ""}, {560, 240, ""}};
    for (auto [x, y, kinds] : cases) {
        click(x, y);
        EXPECT_EQ(kindsTold(), kinds) << x << ' ' << y;
    }
}

TEST_F(EditorFrame, aPressOnAMenusAreaOpensTheMenu)
{
    std::vector<CPoint> corners;
    bool chosen = false;
    const auto popUp = [&](const CPoint& corner) {
        corners.push_back(corner);
        return chosen;
    };
    frame->setmn(0, {20, 10, 60, 30}, false, popUp);
    frame->setmn(3, {2, 1, 5, 2}, true, popUp);    // area in cells of the display

    click(60, 30);    // the area includes its edges
    // Cells 2 to 5 across and 1 to 2 down are 206 to 224 and 65 to 77 in pixels, so these two
    // clicks hit opposite corners. popUp gets the top left corner either way.
    click(206, 65);
    click(224, 77);
    EXPECT_THAT(corners, ElementsAre(CPoint{20, 10}, CPoint{206, 65}, CPoint{206, 65}));
    EXPECT_EQ(kindsTold(), "");

    // While popUp returned false, the menu in cells stayed armed. Once it returns true that menu
    // is used up, and the next click there goes to the display as kind 0. The other menu, set with
    // false, stays.
    chosen = true;
    corners.clear();
    for (int i = 0; i < 2; ++i) {
        click(40, 20);
        click(206, 65);    // works once: the display must enable this menu again
    }
    EXPECT_THAT(corners, ElementsAre(CPoint{20, 10}, CPoint{206, 65}, CPoint{20, 10}));
    EXPECT_EQ(kindsTold(), "0");

    frame->setmn(0);
    click(40, 20);
    EXPECT_EQ(corners.size(), 3u);
}

TEST_F(EditorFrame, aSecondButtonPressedDuringADragIsIgnored)
{
    auto image = plain(1);
    CAnimKnob knob({0, 240, 20, 260}, nullptr, 7, image.get());
    frame->addView(&knob);
    int opened = 0;
    frame->setmn(0, {20, 10, 60, 30}, false, [&](const CPoint&) { return ++opened > 0; });
    // The knob takes this press, so the later ones, over a menu and over the display, belong to
    // its drag.
    press(10, 250);
    for (const CPoint& over : {CPoint{40, 20}, CPoint{300, 100}})
        frame->handle({CInput::press, over, kLButton | kRButton});
    EXPECT_EQ(opened, 0);
    EXPECT_THAT(told(), IsEmpty());
}

// A press on the display only moves the cursor, and typing continues. A press elsewhere, or on a menu, must
// end the typing.
TEST_F(EditorFrame, aPressElsewhereEndsTyping)
{
    frame->setmn(3, {2, 1, 5, 2}, true, [](const CPoint&) { return false; });
    const struct {
        double x, y;
        std::vector<int> keys;
    } cases[] = {{300, 100, {'a'}}, {600, 250, {13}}, {206, 65, {13}}};
    // Key 13 is what the receiver gets when its typing is ended. The 'a' that follows then no
    // longer reaches it.
    for (const auto& [x, y, expected] : cases) {
        std::vector<int> keys;
        frame->captureKeys([&](int key) { keys.push_back(key); });
        click(x, y);
        frame->handleKey('a');
        EXPECT_EQ(keys, expected) << x;
    }
}

TEST_F(EditorFrame, aMenuArmedWhileItIsOpenStaysArmed)
{
    int opened = 0;
    CoreFrme::PopUp popUp = [&](const CPoint&) {
        // Arms the menu again from inside its own popUp. Returning true uses up the arming that
        // led here, but must not clear this new one, or the second click would open nothing.
        frame->setmn(1, {0, 0, 4, 4}, true, popUp);
        return ++opened > 0;
    };
    frame->setmn(1, {0, 0, 4, 4}, true, popUp);
    click(200, 60);
    click(200, 60);
    EXPECT_EQ(opened, 2);
}

TEST_F(EditorFrame, theDisplayGetsTheWheelWhereNoControlTakesIt)
{
    const auto turn = [&](double x, float distance) {
        frame->handle({CInput::wheel, {x, 250}, 0, distance});
        return told();
    };
    auto image = plain(1);
    CAnimKnob knob({0, 240, 20, 260}, nullptr, 7, image.get());
    frame->addView(&knob);
    EXPECT_THAT(turn(10, 1), IsEmpty());
    EXPECT_GT(knob.getValue(), 0);
    // The distance is cut towards zero, so -2.5 arrives as -2, FEFFFFFF. The wheel counts for the
    // display although y = 250 is below its grid.
    EXPECT_THAT(turn(100, -2.5f), ElementsAre("03000000FFFFFFFFFEFFFFFFFFFFFFFF000000000000000000000000"));

    frame = std::make_shared<CoreFrme>(CRect{0, 0, 900, 300}, nullptr, nullptr, &effect, false);
    EXPECT_THAT(turn(100, 1), IsEmpty());
}
