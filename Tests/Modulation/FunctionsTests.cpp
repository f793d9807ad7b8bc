/*
 * Checks the two function tables: one for functions of two inputs, kept in groups, and one for
 * functions of raw value lists. A test looks a function up by its key and calls xtfun, once
 * bounded and once unbounded where the difference matters. Bounded calls keep the result within -1
 * to 1, and unbounded ones return the plain result of the formula. Random waveforms also need a
 * state from the caller, which holds the last phase and value.
 */
#include "CoreGfun.h"
#include "CoreRgfn.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Functions, ofTwoInputsMatchTheirFormulas)
{
    const double expected[] = {0.3,    0.07, -0.991, -0.1, 0.7,   -0.05,  -0.25,  -0.125, -0.167, -0.12, 0.12,
                               0.119,  0.1,  0.7,    -0.4, 0.3,   -0.5,   -0.571, 0.01,   -0.309, 0.951, -0.2,
                               -0.857, 0,    1,      -1,   1,     -0.625, -1,     1,      1,      0.7,   1,
                               0.2,    0.95, -0.61,  1,    0.961, 0.018,  0.551,  -0.086, -0.524, 0.09,  0.3,
                               -1,     1,    -0.4,   0,    1,     0.251,  0.251,  -1,     0.251,  1,     -1,
                               -1,     -1,   0.7,    0.5,  0.7,   -0.7,   0.58,   0.3};
    std::vector<CoreAnsx> labels, keys;
    DataGfun().getgi(1, labels, keys);
    // The loop below indexes the expected values by key, so a differing count must end the test
    // here. The values follow the order in which getgi lists the keys.
    ASSERT_EQ(keys.size(), std::size(expected));
    // The expected values are rounded to three decimals, which can be 0.0005 off. The tolerance is
    // just above that.
    for (size_t i = 0; i < keys.size(); ++i)
        EXPECT_NEAR(DataGfun().getgf(1, keys[i])->xtfun(0.3, -0.4, nullptr, false), expected[i], 0.00051)
            << keys[i].str();
    EXPECT_EQ(labels[54], "StoreBipolarInv");
    // Keys are case-sensitive. An unknown key gives a default function instead of null: "a" in
    // group 1 and "Sine" in group 0.
    EXPECT_EQ(DataGfun().getgf(1, "A+B")->getky(), "a");
    EXPECT_EQ(DataGfun().getgf(0, "")->getky(), "Sine");
}

TEST(Functions, boundedOnesWrapTheirInputsAndLimitTheirResults)
{
    struct Case {
        int group;
        const char* key;
        double a, b;
        double bounded, unbounded;
    };
    const double nan = NAN;
    // Bounded inputs wrap by 2: 1.5 becomes 1.5 - 2 = -0.5 and -3 becomes -1, while exactly 1
    // stays. Results are limited instead, as "3 Step" shows with -1.33 and -1. A formula without a
    // result, such as a division by zero, gives -1 if bounded and NaN if not.
    for (const Case& c : {Case{0, "Rise S", 1.5, 0, -0.5, 1.5},
                          {0, "Rise S", -1.5, 0, 0.5, -1.5},
                          {0, "Rise S", -3, 0, -1, -3},
                          {0, "Rise S", 1, 0, 1, 1},
                          {0, "+Squar", 0, 0, 0.5, 0.5},
                          {0, "4 Step", -0.3, 0, -0.5, -0.5},
                          {0, "3 Step", -0.9, 0, -1, -1.3333333333333333},
                          {0, "+3 Ste", -0.9, 0, -0.16666666666666663, -0.16666666666666663},
                          {1, "(a+2b)/3", 1, 1, 0.99999999999999, 0.99999999999999},
                          {1, "Db(a)", 1, 0, 1, 1},
                          {1, "Quantize b to a", 0, 0.5, -1, nan},
                          {1, "warp(a,b)", 0, 0, -1, nan},
                          {1, "a(/unipolar)b", 0.5, -1, -1, -1},
                          {1, "ScaleDb a to b", 0.2, 1, 1, 1},
                          {1, "FaderLogLin", 1, 0.3, 1, 1},
                          {1, "move b to middle", 1, 1, -1, nan},
                          {1, "-a(bound)b", -1, -1, -1, -1}}) {
        const CoreGfun* function = DataGfun().getgf(c.group, c.key);
        EXPECT_EQ(function->xtfun(c.a, c.b, nullptr, false), c.bounded) << c.key;
        const double unbounded = function->xtfun(c.a, c.b, nullptr, true);
        // NaN differs from itself, so a plain comparison would fail where NaN is expected.
        EXPECT_TRUE(std::isnan(c.unbounded) ? std::isnan(unbounded) : unbounded == c.unbounded) << c.key;
    }
}

TEST(Functions, randomWaveformsHoldTheirStep)
{
    const CoreGfun* random = DataGfun().getgf(0, "3 Rand");
    CoreGfun::FUNEXTENSION last{.phase = 0.1, .value = 0.25};
    // Phase 0.12 is in the same step as the last phase 0.1, so the last value is returned instead
    // of a new one.
    EXPECT_EQ(random->xtfun(0.12, 0, &last, false), 0.25);
    double sum = 0;
    for (; last.number < 10000; ++last.number) {
        const double drawn = random->xtfun(0.2, 0, &last, true);
        EXPECT_LE(std::fabs(drawn), 1);
        sum += drawn * drawn;
    }
    // Values spread evenly over -1 to 1 have a mean square of 1/3. With 10000 draws the mean
    // strays by about 0.003, so a tolerance of 0.02 doesn't fail by chance.
    EXPECT_NEAR(sum / 10000, 1.0 / 3, 0.02);
}

TEST(Functions, ofRawValuesMatchTheirFormulas)
{
    const double c[] = {0.01, 0.2, 0.4, 0.8};
    const double kiloseconds[] = {0.00001};
    const double large[] = {1e6};
    const double three[] = {-3};
    // This is exp(-1 / (0.01 * 48000)) - 0.5, for a time of 0.01 seconds at 48000 Hz. The "(ks)"
    // keys take kiloseconds, so 0.00001 gives the same number.
    const double coefficient = 0.49791883529929926;
    struct Case {
        const char* key;
        std::span<const double> c, d;
        double a, bounded, unbounded;
    };
    for (const Case& t : {Case{"rsingle", c, {}, 0, coefficient, coefficient},
                          {"RSINGLE(ks)", kiloseconds, {}, 0, coefficient, coefficient},
                          {"RSINGLEADD(ks)", large, large, 0, 1, 1.5},
                          {"RSINGLEADD(ks)", large, {}, 0, 0.5, 0.5},
                          {"first(c)", three, {}, 0, 1, 1},
                          {"first(c)unbound", three, {}, 0, 1, 3},
                          {"first(c)bipolar", three, {}, 0, -1, -3},
                          {"RMULTI", c, {}, 0, 0.2, 0.2},
                          {"RMULTI", c, {}, 0.5e-8, 0.3, 0.3},
                          {"RMULTI", c, {}, 1, 0.8, 0.8},
                          {"RMULTI", three, {}, -1, -1, -3},
                          {"RMULTI", {}, {}, 1, 0, 0}}) {
        CoreRgfn::FUNEXTENSION inputs{.a = t.a, .b = 1, .c = t.c, .d = t.d, .rate = 48000};
        EXPECT_NEAR(DataRgfn().getgf(t.key)->xtfun(inputs), t.bounded, 1e-9) << t.key;
        inputs.unbounded = true;
        EXPECT_NEAR(DataRgfn().getgf(t.key)->xtfun(inputs), t.unbounded, 1e-9) << t.key;
    }
}
