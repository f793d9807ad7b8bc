#include "CoreAnsx.h"

#include <climits>
#include <clocale>
#include <gtest/gtest.h>

TEST(Text, numbersAreReadAndWrittenTheSameInALocaleWithCommas)
{
    setenv("LOCPATH", "/nowhere", 0);
    std::setlocale(LC_ALL, "de_DE.UTF-8");    // if it isn't found, the tests' own comma locale stays
    EXPECT_EQ(CoreAnsx(1.25), "1.25");
    EXPECT_EQ(CoreAnsx("6.5 dB").ToDouble(), 6.5);
    EXPECT_EQ(CoreAnsx().sprintf("%10.3f", 2.5), "     2.500");
    std::setlocale(LC_ALL, "C");

    EXPECT_EQ(CoreAnsx(1e6), "1E+06");
    EXPECT_EQ(CoreAnsx(-7), "-7");
    EXPECT_EQ(CoreAnsx(0L), "0");
    EXPECT_EQ(CoreAnsx("12abc").ToInt(), 12);
    EXPECT_EQ(CoreAnsx("99999999999").ToInt(), INT_MAX);
    EXPECT_EQ(CoreAnsx::_FloatToStrF(3.14159, 0, 0, 2), "3.14");
}

TEST(Text, positionsCountFromOne)
{
    const CoreAnsx text(" Vorlan ");
    EXPECT_EQ(text.Trim(), "Vorlan");
    EXPECT_EQ(text.UpperCase(), " VORLAN ");
    EXPECT_EQ(text.SubString(2, 3), "Vor");
    EXPECT_EQ(text.SubString(0, 2), " V");
    EXPECT_EQ(text.SubString(9, 1), "");
    EXPECT_EQ(text.AnsiPos("lan"), 5);
    EXPECT_EQ(text.AnsiPos("x"), 0);
}

TEST(Text, ordersByBytesAndKeepsZeroBytesWithinAGivenLength)
{
    EXPECT_LT(CoreAnsx("AB"), CoreAnsx("ABC"));
    EXPECT_LT(CoreAnsx("Z"), CoreAnsx("a"));
    EXPECT_NE(CoreAnsx("a"), CoreAnsx("A"));
    EXPECT_LT(CoreAnsx("z"), CoreAnsx("\xe9"));    // bytes above 127 come last
    EXPECT_EQ(CoreAnsx("a\0b", 3).Length(), 3);
    EXPECT_EQ(CoreAnsx(static_cast<const char*>(nullptr)), "");
}
