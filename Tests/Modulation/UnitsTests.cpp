/*
 * Checks the units that compute modulation values: functions of two inputs, functions of raw
 * lists, gains, connections between programs and displayed parameters. The units of a program
 * share one table of sources. A unit reads its inputs there when updte is called, and the function
 * units write their results back under their own key. So a test sets sources, calls updte and then
 * looks at a source, a gain or a slot. Connections reach a second table through slots that both
 * sides share.
 */
#include "CoreAria.h"
#include "CoreConn.h"
#include "CoreFun_.h"
#include "CorePrm_.h"
#include "CoreRfun.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

struct Units : testing::Test {
    CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();
    // Sources start from their state after a program was loaded, so the tests don't depend on
    // initial values.
    Units() { sources->zero_(); }

    void set(const CoreAnsx& source, double value) { sources->getsc(source)->setvl(value); }
    double get(const CoreAnsx& source) { return sources->getsc(source)->getvl(); }
};

}

TEST_F(Units, functionUnitFollowsItsInputs)
{
    CoreFun_ unit("FUN1", sources);
    const auto result = [&] {
        unit.updte();
        return get("FUN1");
    };
    EXPECT_EQ(result(), -1) << "it starts as OFF";

    unit.setvl("DNM1", "0.5", "a*unipolar(b)", false);
    set("DNM1", 0.41421356);
    // unipolar(b) is (0.5 + 1) / 2 = 0.75, and 0.41421356 * 0.75 = 0.31066017.
    EXPECT_NEAR(result(), 0.31066017, 1e-8);

    unit.setvl("0.5", "0.75", "a+b", false);
    EXPECT_EQ(result(), 1);
    unit.setvl("0.5", "0.75", "a+b", true);
    EXPECT_EQ(result(), 1.25);
    unit.setfn("a-b");
    EXPECT_EQ(result(), -0.25);
    unit.setib("0.25");
    EXPECT_EQ(result(), 0.25);

    unit.setfn("A+B");
    EXPECT_EQ(unit.getfn(), "a");
    // The unknown key "A+B" selected the function "a", but the second input keeps its number.
    EXPECT_EQ(unit.getfb().getsa(), "0.2500000000");
}

TEST_F(Units, rawFunctionUnitNeedsBothLists)
{
    CoreRfun unit("RAWFUN5", sources);
    double c[] = {0.01, 0, 2};
    const double d[] = {0};
    const auto load = [&](const CoreAnsx& key, bool unbounded) {
        unit.setvl("MIX1", "1", "time", "", key, 48000, unbounded);
        unit.setvl(0, c);
        unit.setvl(1, d);
        unit.chckv();
        unit.updte();
        return get("RAWFUN5");
    };
    unit.setvl("", "", "time", "", "RSINGLE", 48000, false);
    unit.setvl(0, c);
    // The second list is missing here, so the unit stays inactive after the check.
    unit.chckv();
    EXPECT_FALSE(unit.isact());
    EXPECT_EQ(unit.getfr(0), "time");

    // The unit spreads the function's result from 0 to 1 over -1 to 1: 2 * 0.4979188 - 1 =
    // -0.0041623. That is also why a first value of 2 gives 2 * 2 - 1 = 3 below if unbounded, and
    // 1 if it is limited to 1 first.
    EXPECT_DOUBLE_EQ(load("RSINGLE", false), -0.004162329401401488);
    set("RAWFUN5", 7);
    unit.updte();
    EXPECT_EQ(get("RAWFUN5"), 7) << "only a new first value counts";
    c[0] = 2;
    EXPECT_EQ(load("first(c)bipolar", false), 1);
    EXPECT_EQ(load("first(c)bipolar", true), 3);

    set("MIX1", -1);
    EXPECT_EQ(load("RMULTI", false), -1);
    set("MIX1", 1);
    unit.updte();
    EXPECT_EQ(get("RAWFUN5"), 1) << "a curve follows its position";
}

TEST_F(Units, aPlainGainMultipliesItsFactors)
{
    const double down = std::pow(10, -0.3), up = std::pow(10, 0.3);
    CoreAria block(sources);
    // The pointers are fetched once and must stay valid, as each updte below changes the gains
    // behind them.
    const double *left = block.getat(0), *right = block.getat(1);
    EXPECT_EQ(*left, 1);
    block.setct(down, "ON");
    block.setct(up, "DNM1");
    block.setct(5, "OFF");
    set("DNM1", 0);
    block.updte();
    // A factor moves from 1 to its full amount with its source. DNM1 at 0 is halfway, so it gives
    // (1 + 1.99526) / 2 = 1.49763, times 0.501187 from ON. OFF leaves its factor of 5 at 1.
    EXPECT_NEAR(*left, 0.750594, 1e-6);
    EXPECT_EQ(*left, *right);
    set("DNM1", 0.41421356);
    block.updte();
    EXPECT_NEAR(*right / down, 1.70375673, 1e-8);

    block.setgb(false, true, false);
    block.updte();
    EXPECT_EQ(*left, 0);
    EXPECT_GT(*right, 0);
}

TEST_F(Units, connectionsCarryValuesBetweenPrograms)
{
    const auto slots = std::make_shared<CoreVcsy>(std::make_shared<CorePool>(), 8);
    const auto otherSources = std::make_shared<DataSrce>();
    CoreConn writer(sources, slots), reader(otherSources, slots), alone(sources, nullptr);
    // The writer has to run first, otherwise the reader would get the value of the previous round.
    const auto carried = [&] {
        writer.updte();
        reader.updte();
        return otherSources->getsc("PRM5")->getvl();
    };
    set("LFO1", 0.25);
    writer.setvl(3, "LFO1", "0");
    reader.setvl(3, "0", "PRM5");
    EXPECT_EQ(carried(), 0.25);
    writer.setvl(4, "0.5", "0");
    EXPECT_EQ(carried(), 0.25) << "the old slot keeps its value";
    EXPECT_EQ(slots->get__(4), 0.5);
    // Without arguments, the connection lets go of its slot and sets it back to 0.
    writer.setvl();
    EXPECT_EQ(slots->get__(4), 0);

    reader.setvl(3, "0", "");
    reader.updte();
    EXPECT_EQ(otherSources->getsc("OFF")->getvl(), -1);
    alone.setvl(3, "0.5", "0");
    // Without slots the connection does nothing: its 0.5 doesn't arrive in slot 3.
    alone.updte();
    EXPECT_EQ(slots->get__(3), 0.25);
}

TEST_F(Units, displayedParameterHasAValueAndABar)
{
    CorePrm_ parameter("PRM1", sources);
    const auto bar = [&](double value, double start, double end) {
        // Equal limits pin the value, whatever the inputs are, so the cases can choose it freely.
        parameter.setvl("", "", "", {.label = "x", .minimum = value, .maximum = value});
        parameter.setbn(start);
        parameter.setbx(end);
        return parameter.getbf();
    };
    struct Case {
        double value, start, end, full;
    };
    // The bar is (value - start) / (end - start), also with the ends reversed: (5 - 10) / (0 - 10)
    // = 0.5. With equal ends that would divide by zero, and 3.5 gives 0.5 instead.
    for (const Case& c : {Case{-1, 0, 10, 0},
                          {5, 0, 10, 0.5},
                          {15, 0, 10, 1},
                          {-1, 10, 0, 1},
                          {5, 10, 0, 0.5},
                          {12, 10, 0, -0.2},
                          {3.5, 3, 3, 0.5}})
        EXPECT_DOUBLE_EQ(bar(c.value, c.start, c.end), c.full) << c.value;

    parameter.setvl("0.25", "0.25", "a+b", {.visible = false, .label = "x", .minimum = -12, .maximum = 12});
    parameter.updte();
    // 0.25 + 0.25 = 0.5 is three quarters of the way from -1 to 1, and -12 + 0.75 * 24 = 6.
    EXPECT_EQ(parameter.getvl(), 6);
    EXPECT_FALSE(parameter.isdis());
    EXPECT_EQ(parameter.getbd(1), 12);
    EXPECT_EQ(parameter.getbd(7), 0);

    parameter.setvl("0.25", "0.25", "a+b", {.minimum = 1, .maximum = 1});
    EXPECT_EQ(parameter.getvl(), 0) << "without a label it isn't shown";
    parameter.setvl(false);
    parameter.setds(false);
    EXPECT_FALSE(parameter.isdis());
    parameter.setds(true);
    EXPECT_TRUE(parameter.isdis());
    EXPECT_EQ(parameter.getlb(), "NULL");
}
