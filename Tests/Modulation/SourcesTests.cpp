/*
 * Checks the table of modulation sources and the parameter that reads from it. Sources are found
 * by key or by index, and both ways must lead to the same object. Loading a program calls zero_,
 * which resets some sources and leaves the others as they are. A parameter takes a text: if it
 * names a source, the parameter follows it, otherwise the text is read as a fixed number. Source
 * values from -1 to 1 are then spread over the parameter's own range.
 */
#include "CoreParm.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

TEST(Sources, areFoundByKeyAndIndex)
{
    const DataSrce sources;
    struct Case {
        const char* key;
        int index;
    };
    // Indexes don't follow from the number in a key: FUN8 has 12, but FUN9 has 90, and PRM12 has
    // 47, but PRM13 has 70. A new source must not shift the ones listed here.
    for (const Case& c : {Case{"OFF", 0},
                          {"LFO4", 4},
                          {"FUN8", 12},
                          {"MIX1", 19},
                          {"LSTO", 27},
                          {"EVF1", 30},
                          {"PRM12", 47},
                          {"BUS8", 59},
                          {"IN_P", 64},
                          {"PRM13", 70},
                          {"ERT5", 84},
                          {"ECT5", 89},
                          {"FUN9", 90},
                          {"EVF6", 92},
                          {"RAWFUN5", 95},
                          {"DELAYER1", 98},
                          {"EVF8", 100},
                          {"FUN24", 112},
                          {"ON", 113}}) {
        EXPECT_EQ(sources.getsc(c.key), sources.getis(c.index)) << c.key;
        EXPECT_EQ(sources.getis(c.index)->getky(), c.key);
    }
    // Unknown keys lead to the source OFF, so callers get an object and not null.
    for (const char* unknown : {"", "off", "XYZ", "FUN25"})
        EXPECT_EQ(sources.getsc(unknown)->getky(), "OFF");

    std::vector<CoreAnsx> labels, keys;
    sources.getgi(labels, keys);
    EXPECT_EQ(keys.size(), 114u);
    EXPECT_EQ(labels[61], "RTELFO2");
    EXPECT_EQ(labels[2], "LFO2");
}

TEST(Sources, resetOnlySomeOfTheirValuesWhenAProgramLoads)
{
    DataSrce sources;
    for (int i = 0; i < sources.getgs(); ++i)
        sources.getis(i)->setvl(0.5);
    sources.zero_();
    int kept = 0;
    for (int i = 0; i < sources.getgs(); ++i)
        kept += sources.getis(i)->getvl() == 0.5;
    // ON and OFF don't count here, as they ignore the 0.5 from above. The number changes with each
    // source that is added to the table and survives a reset.
    EXPECT_EQ(kept, 34);
    EXPECT_EQ(sources.getsc("FUN12")->getvl(), 0);
    EXPECT_EQ(sources.getsc("FUN13")->getvl(), 0.5);
    EXPECT_EQ(sources.getsc("EVF6")->getvl(), -1);
    EXPECT_EQ(sources.getsc("ON")->getvl(), 1);
}

TEST(Sources, keepAnyValueExceptSubnormalOnes)
{
    CoreSrce source("X", "0");
    EXPECT_EQ(source.getlb(), "X");
    // The smallest normal double is about 2.2e-308, so 1e-310 is subnormal and becomes 0.
    source.setvl(1e-310);
    EXPECT_EQ(source.getvl(), 0);
    source.setvl(-0.0);
    // -0.0 equals 0 in a comparison, so only the sign bit shows that it was turned into a positive
    // zero.
    EXPECT_FALSE(std::signbit(source.getvl()));
    source.setvl(std::numeric_limits<double>::infinity());
    EXPECT_TRUE(std::isinf(source.getvl()));

    const DataSrce sources;
    sources.getsc("")->setvl(0.7);
    EXPECT_EQ(sources.getsc("OFF")->getvl(), -1);
}

TEST(Parameter, followsASourceOrHoldsANumber)
{
    const auto sources = std::make_shared<DataSrce>();
    sources->zero_();
    sources->getsc("LFO1")->setvl(0.25);
    CoreParm parameter(1, 1000000, sources);
    EXPECT_EQ(parameter.getvl(), 1);
    EXPECT_EQ(parameter.getsu(), 1);

    struct Case {
        const char* text;
        double lower, upper, value;
        bool active, constant;
        const char* saved;
    };
    // Numbers within -1 to 1 are spread like a source: 0.25 in the range 0 to 1 gives (0.25 + 1) /
    // 2 = 0.625. The larger 250000 and 3 are taken as they are, even outside the range. Text
    // without a number reads as 0, the middle of the range.
    for (const Case& c : {Case{"LFO1", -1, 1, 0.25, true, false, "LFO1"},
                          {"", 0, 1, 0, false, false, ""},
                          {"OFF", 0, 1, 0, false, false, "OFF"},
                          {"0.25", 0, 1, 0.625, false, true, "0.2500000000"},
                          {"250000", -1, 1, 250000, false, true, "250000.0000000000"},
                          {"3dB", -1, 1, 3, false, true, "3.0000000000"},
                          {"abc", 0, 1, 0.5, false, true, "0.0000000000"},
                          {"ON", 0, 24, 24, true, false, "ON"},
                          {"LFO1", 1, 1, 1, true, false, "LFO1"}}) {
        parameter.setsr(c.text, c.lower, c.upper);
        EXPECT_EQ(parameter.getvl(), c.value) << c.text;
        EXPECT_EQ(parameter.actve(), c.active) << c.text;
        EXPECT_EQ(parameter.iscst(), c.constant) << c.text;
        // A number is saved with ten decimals, but getsc still returns the text as it was entered.
        EXPECT_EQ(parameter.getsa(), c.saved);
        EXPECT_EQ(parameter.getsc(), c.text);
    }
}
