/*
 * The tests drive a group of selectors, which are texts on the display that hold a list entry or a
 * number, against an engine that stands in for the real one. A typical test sets up its selectors,
 * writes a control's position or moves the pointer, and calls draw_(), which brings selectors,
 * controls and screen into agreement. Then it checks the values and the drawn text. Control
 * positions run from -1 to 1 across the list or range of a selector.
 */
#include "DeskRig.h"

using testing::ElementsAre;

namespace {

// A group of selectors, as pages use it.
struct SelectorRig : DisplayRig {
    explicit SelectorRig(int count) { group.reset(count, true, true, 1); }
    CoreDstx& operator[](int index) { return *group.gettx(index); }
    // A reference into the engine's stored values, so a test can move a control by assigning to it
    // and can read what the group has put there.
    double& control(int index) { return engine->doubles(Property::storedInUse, index); }
    std::string line(int row, int length) { return textOf(*screen, 1, 0, row, length); }

    // Must be declared before `group`, whose constructor takes it.
    CoreSptr<CoreDsbf> screen = std::make_shared<CoreDsbf>(blink, 58, 14, 49, 3);
    CoreDsgt group{screen, engine, &instance};
};
const std::array<CoreAnsx, 4> letters{"a", "b", "c", "d"};

}

TEST(Selectors, theFirstControlPicksASelectorAndTheSecondChangesItsValue)
{
    SelectorRig rig(4);
    for (int i = 0; i < 4; ++i) {
        rig[i].defne(0, 0, i, 3, ":", false, -1);
        rig[i].setel(letters, 1);
        rig[i].setun();
    }
    rig.group.unarm();
    // The way from -1 to 1 is cut into four equal parts: -0.5 gives (-0.5 + 1) / 2 * 4 = 1, while
    // 1 would give 4 and is limited to the last selector, 3.
    for (const auto& [value, index] : std::map<double, int>{{-1, 0}, {-0.5, 1}, {0, 2}, {0.5, 3}, {1, 3}}) {
        rig.control(0) = value;
        rig.group.draw_();
        EXPECT_EQ(rig.line(index, 4), "b:  ") << value;
        EXPECT_FALSE(rig[index].ischg());
    }
    rig.group.focus(3, 1, false);    // a click just after the value also selects it
    rig.group.draw_();
    // The second control takes the middle of the entry's part: "b" is entry 1 of 4, so (1 + 0.5) /
    // 4 * 2 - 1 = -0.25.
    EXPECT_DOUBLE_EQ(rig.control(1), -0.25);
    rig.control(1) = 1;
    rig.group.draw_();
    EXPECT_EQ(rig[1].getel(), 3);
    EXPECT_TRUE(rig[1].ischg());
    EXPECT_EQ(rig[0].getel(), 1);
}

TEST(Selectors, dragsToTheRightAndUpwardsAddUp)
{
    SelectorRig rig(1);
    rig[0].defne(0, 0, 0, 8, "", false, -1);
    rig[0].setrg(0, 10, 5);
    rig.group.draw_();
    rig.instance.pointer = {.x = -50, .y = 10};
    rig.group.draw_();
    EXPECT_EQ(rig[0].getvl(), 5) << "without a press";
    rig.instance.pointer = {};
    rig.group.focus(0, 0, true);
    // A negative y is upwards. Both directions raise the value, here from 5 to 6.8, and the
    // control follows: 6.8 / 10 * 2 - 1 = 0.36.
    rig.instance.pointer = {.x = 50, .y = -10};
    rig.group.draw_();
    EXPECT_NEAR(rig[0].getvl(), 6.8, 1e-9);
    EXPECT_NEAR(rig.control(1), 0.36, 1e-9);
    rig.instance.pointer.y = -110;
    rig.group.draw_();
    EXPECT_EQ(rig[0].getvl(), 10);
}

// A control returns its value rounded, or limited to its range. The selector must not treat that as a change.
TEST(Selectors, aValueStaysExactUntilItsControlMoves)
{
    struct Case {
        double low, high, value;
    };
    // The third value lies outside its range, and the fourth range has no width to divide by.
    for (const auto& [low, high, value] :
         {Case{1, 600, 6}, {1, 600, 10}, {1, 400, 2000}, {0, 0, 3}, {-192.64, 24, -0.1}}) {
        SelectorRig rig(2);
        rig[0].defne(0, 0, 0, 8, "", true, -1);
        rig[0].setrg(low, high, value);
        rig[0].setun();
        rig.engine->doubles.live[Property::storedInUse] =
            [&](CoreBnst at) {    // an engine stores floats, and limits them
                // In the range 1 to 400, the value 2000 has the position 2 * 1999 / 399 - 1, about
                // 9. It comes back as 1, which would turn the value into 400 if it counted as a
                // move.
                const double set = rig.engine->getbd(Property::validInUse, At(at.index));
                return static_cast<float>(std::clamp(set, -1.0, 1.0));
            };
        for (int pass = 0; pass < 3; ++pass)
            rig.group.draw_();
        rig.group.focus(0, 0, true);    // a click alone must not change the value
        rig.group.draw_();
        EXPECT_EQ(rig[0].getvl(), value);
        EXPECT_FALSE(rig[0].ischg()) << value;
    }
}

TEST(Selectors, showTheirListOrTheirRangeWhicheverMovedLast)
{
    SelectorRig rig(1);
    rig[0].defne(0, 0, 0, 8, "", false, 2);
    // With entry -1 the list has no choice, so the number 0.25 is what shows.
    rig[0].setel(letters, -1, 1, false, 0, 0.25);
    rig[0].setun();
    rig.group.unarm();
    rig.group.draw_();
    EXPECT_TRUE(rig[0].isrng());
    EXPECT_FALSE(rig[0].ischg());
    EXPECT_EQ(rig.line(0, 4), "0.25");

    // (0.1 + 1) / 2 * 4 = 2.2, which is entry 2.
    rig.control(1) = 0.1;
    rig.group.draw_();
    EXPECT_FALSE(rig[0].isrng());
    EXPECT_EQ(rig[0].getel(), 2);
    EXPECT_TRUE(rig[0].ischg());
    rig.control(2) = -0.5;
    rig.group.draw_();
    EXPECT_TRUE(rig[0].isrng());
    EXPECT_DOUBLE_EQ(rig[0].getvl(), -0.5);
}

TEST(Selectors, numbersAreShownWithTheirDecimalsAndUnit)
{
    struct Case {
        double value;
        bool whole;
        int decimals;
        const char* shown;
    };
    // The number has four columns before the unit. "-99.5" needs five, so it loses its decimals.
    for (const auto& [value, whole, decimals, shown] : {Case{12.5, false, 1, "12.5 ms"},
                                                        {7.5, false, 1, "7.5 ms "},
                                                        {2.5, true, -1, "3 ms   "},
                                                        {2.5, false, -1, "2.50 ms"},
                                                        {-99.5, false, 1, "-99 ms "},
                                                        {0, false, 2, "0 ms   "},
                                                        {0.3, false, 0, "~~~~~~~"}}) {
        SelectorRig rig(1);
        rig[0].defne(0, 0, 0, 4, " ms", whole, decimals);
        rig[0].setrg(-100, 100, value);
        rig.group.draw_();
        EXPECT_EQ(rig.line(0, 7), shown) << value;
    }
}

TEST(Selectors, anEmptyGroupGivesTheControlsBackToTheProgram)
{
    SelectorRig rig(0);
    // Drops what the rig's own reset() has written, so that the writes of the next one are counted
    // alone.
    rig.engine->takeWritten();
    rig.group.reset(0, false, false, -1);
    const auto written = rig.engine->takeWritten();
    EXPECT_EQ(written.size(), 8u);
    EXPECT_EQ(written.back(), wrote(Property::switchBank, false, At(7)));
    rig.group.draw_();
    EXPECT_FALSE(rig.group.gettx(0));
}
