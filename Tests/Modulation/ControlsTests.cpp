/*
 * Checks a control that drives a source, and two helpers: a map of numbered entries on several
 * levels and a table of named variables. The fixture shares one source between the controls of a
 * test and gives some of them a blink that runs on a fake clock, so that no test has to wait. A
 * program's value has to come first, through setiv, before a position from setvl reaches the
 * source. Positions start at 0 and usually end at 1, while the source of a default control runs
 * from -1 to 1.
 */
#include "CoreIfce.h"
#include "CoreSqmp.h"
#include "CoreVars.h"

#include <gtest/gtest.h>

namespace {

// At file scope, the clock can be read by the blink's lambda without a capture, and a test can
// move the time after the blink was made.
double testSeconds;

struct Controls : testing::Test {
    CoreSptr<CoreSrce> source = std::make_shared<CoreSrce>("MIX1");
    CoreSptr<CoreBlnk> blink;
    Controls()
    {
        testSeconds = 100;
        blink = std::make_shared<CoreBlnk>([] { return testSeconds; });
    }
    CoreIfce::Movement shownAt(CoreIfce& control, double seconds)
    {
        testSeconds = 100 + seconds;
        return control.getml();
    }
};

}

TEST_F(Controls, driveTheirSource)
{
    CoreIfce control({.source = source, .blink = blink});
    control.setvl(0.75, true);
    EXPECT_EQ(source->getvl(), 0) << "not before a program gave it a value";

    control.setiv(0, true, true, false);
    // Position 0.75 becomes 2 * 0.75 - 1 = 0.5 at the source. By the same rule, the program's
    // value 0 is position 0.5.
    control.setvl(0.75, true);
    EXPECT_EQ(source->getvl(), 0.5);
    EXPECT_EQ(control.getiv(true), 0.5);
    // frcvl moves the position alone. Position 0.25 would be -0.5 at the source, which keeps its
    // 0.5.
    control.frcvl(0.25, true);
    EXPECT_EQ(source->getvl(), 0.5);
    EXPECT_EQ(control.getvl(true, false), 0.25);
    control.mswhl(2);
    EXPECT_EQ(control.getvl(true, false), 0.25 + 4.0 / 128);
    control.settf(4);
    control.mswhl(-3);
    EXPECT_EQ(source->getvl(), -1);
}

// Hosts round their values, so some send positions slightly outside a control's range. The control must limit
// these positions. But a gain has no upper limit, as a program can set it higher.
TEST_F(Controls, limitPositionsToTheirRange)
{
    CoreIfce mix({.source = source});
    CoreIfce gain({.minimum = 0, .maximum = 1, .hasTop = false, .source = source});
    mix.setiv(0, true, true, false);
    gain.setiv(1.5, true, true, false);
    // The wheel has to start from the program's 1.5. If the control limited that to 1 first, the
    // result would be 1 - 1/128.
    gain.mswhl(-1);
    EXPECT_NEAR(gain.getvl(true, false), 1.5 - 1.0 / 128, 1e-12);
    struct Case {
        double position, ofMix, ofGain;
    };
    for (const Case& c : {Case{1 + 1e-7, 1, 1 + 1e-7}, {2, 1, 2}, {-0.1, 0, 0}, {0.3, 0.3, 0.3}}) {
        mix.setvl(c.position, true);
        gain.setvl(c.position, true);
        EXPECT_DOUBLE_EQ(mix.getvl(true, false), c.ofMix);
        EXPECT_DOUBLE_EQ(gain.getvl(true, false), c.ofGain);
    }
}

TEST_F(Controls, showWhetherTheyAreAboveOrBelowTheProgramsValue)
{
    CoreIfce control({.source = source, .blink = blink});
    EXPECT_EQ(shownAt(control, 0.5), CoreIfce::none);
    control.setiv(0, true, true, false);
    EXPECT_EQ(shownAt(control, 0.5), CoreIfce::equal);
    // The mark blinks by whole seconds: it is lit at 100.5 and dark at 101.5.
    EXPECT_EQ(shownAt(control, 1.5), CoreIfce::none);

    control.setvl(0.7, true);
    EXPECT_EQ(shownAt(control, 3.5), CoreIfce::above) << "steady";
    // The same position again, at 103.5, must not restart the steady time that began at 101.5.
    // Otherwise the mark would still be steady at 105.5, just 2 seconds later.
    control.setvl(0.7, true);
    EXPECT_EQ(shownAt(control, 5.5), CoreIfce::none) << "3 seconds after it moved";
    EXPECT_EQ(shownAt(control, 6.5), CoreIfce::above);
    control.setvl(0.2, true);
    EXPECT_EQ(shownAt(control, 7.5), CoreIfce::below);
    EXPECT_EQ(control.getll(), CoreIfce::below);
}

TEST_F(Controls, haveAnAlternateValue)
{
    CoreIfce control({.source = source});
    control.setiv(0, true, true, false);
    control.mode_(true);
    control.setvl(0.9, false);
    EXPECT_EQ(control.getvl(false, false), 0.5) << "not yet valid";
    control.setiv(1, true, false, false);
    control.setvl(0.75, false);
    EXPECT_EQ(source->getvl(), 0);
    // The backup carries the alternate position 0.75 across the switch to the main value, which is
    // still 0.5. The recall then applies it, so the source gets 2 * 0.75 - 1 = 0.5.
    control.bckup(false);
    control.mode_(false);
    EXPECT_EQ(control.getvl(false, false), 0.5);
    control.rcall(false);
    EXPECT_EQ(source->getvl(), 0.5);
}

TEST_F(Controls, haveTheirOwnPositionWhileTheyAreHeld)
{
    CoreIfce control({.source = source, .heldPosition = 0.5});
    control.setiv(1, true, true, true);
    EXPECT_FALSE(control.isval(true));
    control.setiv(1, true, true, false);
    EXPECT_EQ(control.getvl(true, true), 0.5);
    EXPECT_EQ(control.getvl(true, false), 1);
}

TEST_F(Controls, followTheMousePointer)
{
    int x = 10, y = 10;
    EXPECT_DOUBLE_EQ(CoreIfce::getnh(0.5, x, y, 20, 5), 0.572);
    // The pointer position is written back to the caller's variables, so the next call measures
    // from there. The long way down would leave the range, and the result stops at 0.
    EXPECT_EQ(CoreIfce::getnh(0.5, x, y, 20, 1000), 0);
    EXPECT_EQ(y, 1000);
}

TEST(IndexMap, findsTheSelectionBehindAnOffset)
{
    CoreSqmp map;
    EXPECT_EQ(map.nexte(9, 4), 4);
    map.add__(1, 0, 0);
    map.add__(2, 1, 0);
    map.add__(3, 0, 1);
    map.add__(4, 2, 1);
    map.map__();
    // A selection is an entry of level 0 plus an offset from the next level. Choosing entry 4,
    // with offset 2, while 1 is selected gives 1 + 2 = 3. The sums end at 2 + 2 = 4, so selection
    // 7 can't be split and stays.
    EXPECT_EQ(map.nexte(1, 4), 3);
    EXPECT_EQ(map.nexte(7, 4), 7);
    EXPECT_EQ(map.nexte(1, 0), 1);
    EXPECT_EQ(map.nexte(1, 99), 1);
    EXPECT_TRUE(map.issel(3, 4));
    EXPECT_FALSE(map.issel(3, 3));

    map.add__(5, 8, 2);    // a new level, which the map doesn't know yet
    EXPECT_EQ(map.nexte(1, 5), 1);
    EXPECT_FALSE(map.issel(1, 5));
    map.add__(6, 0, 4);
    map.add__(-1, 0, 0);
    map.add__(2000000000, 0, 0);
    map.map__();
    EXPECT_EQ(map.nexte(1, 4), 1) << "a level without items leaves nothing to select";
}

TEST(IndexMap, takesTheLastOfEqualOffsets)
{
    CoreSqmp map;
    map.add__(0, 0, 0);
    map.add__(1, 1, 0);
    map.add__(2, 0, 1);
    map.add__(3, 1, 1);
    map.map__();
    // Selection 1 is either entry 0 with entry 3 (0 + 1) or entry 1 with entry 2 (1 + 0). The map
    // has to settle on one pair, the later one.
    EXPECT_TRUE(map.issel(1, 1));
    EXPECT_TRUE(map.issel(1, 2));
    EXPECT_FALSE(map.issel(1, 3));
}

TEST(Variables, areFoundByNameInAnyLetterCase)
{
    CoreVars variables;
    variables.addit("Bank", "2");
    variables.addit("bank ", "3");
    variables.addit("ZERO", "0");
    variables.addit("NONE", "NULL");
    EXPECT_EQ(variables.getit(" BANK "), "3");
    EXPECT_EQ(variables.getit("zero"), "0");
    EXPECT_EQ(variables.getit("none"), "0");
    EXPECT_EQ(variables.getit("other"), "");
    variables.free_();
    EXPECT_EQ(variables.getit("bank"), "");
}
