#include "CoreButl.h"

#include <climits>
#include <cmath>
#include <gtest/gtest.h>

TEST(Numbers, timesAreConvertedToSamplesExactly)
{
    struct Case {
        int rate;
        long microseconds, samples;
    };
    for (const Case& c : {Case{48000, 10000, 480},
                          {48000, 7000, 336},
                          {44100, 5000, 220},
                          {44100, 0, 0},
                          {44100, -3, -3},
                          {INT_MAX, LONG_MAX, LONG_MAX}})
        EXPECT_EQ(CoreButl::tpfup(c.rate, c.microseconds), c.samples);
    EXPECT_EQ(CoreButl::upftp(48000, 480), 10000);
    EXPECT_EQ(CoreButl::tpfud(44100, 5000), 220.5);
}

TEST(Numbers, roundUpToPowersAndMultiples)
{
    const long inputs[] = {-1, 0, 1, 2, 3, 1024, 1025};
    const long powers[] = {0, 0, 2, 2, 4, 1024, 2048};
    const int exponents[] = {0, 0, 1, 1, 2, 10, 11};
    for (int i = 0; i < 7; ++i) {
        EXPECT_EQ(CoreButl::getp2(inputs[i]), powers[i]);
        EXPECT_EQ(CoreButl::geto2(inputs[i]), exponents[i]);
    }
    EXPECT_EQ(CoreButl::setmn(16777217, 4), 16777220);    // single precision would give a lower number
    EXPECT_EQ(CoreButl::setmn(5, 1), 5);
    EXPECT_EQ(CoreButl::toint(1e300), INT_MAX);
    EXPECT_EQ(CoreButl::toint(NAN), 0);
}

TEST(Numbers, areWrittenAndReadTheSameInAnyLocale)
{
    char asTheHost[8];
    std::snprintf(asTheHost, sizeof asTheHost, "%.1f", 0.5);
    ASSERT_STREQ(asTheHost, "0,5") << "the tests' locale is missing";
    EXPECT_EQ(CoreAnsx(0.5), "0.5");
    EXPECT_EQ(CoreAnsx::_FloatToStrF(1234.5, 0, 0, 2), "1234.50");
    EXPECT_EQ(CoreAnsx("0.5").ToDouble(), 0.5);
}

TEST(Curves, fadesFallFromOneToZeroInEveryShape)
{
    for (const short shape : {0, 1, 3, 19, 20, 25, 31, 32, 35, 40}) {
        double fade[101];
        CoreButl::fdecc(101, fade, shape, false);
        EXPECT_NEAR(fade[0], 1, 1e-9) << shape;
        EXPECT_NEAR(fade[100], 0, 0.08) << shape;
        for (int i = 1; i < 101; ++i)
            EXPECT_LE(fade[i], fade[i - 1]) << shape;
        double rise[101];
        CoreButl::fdecc(101, rise, shape, true);
        EXPECT_EQ(rise[30], fade[70]) << shape;
        CoreButl::fdecc(1, rise, shape, true);
        EXPECT_EQ(rise[0], 0) << shape;
    }
}

TEST(Curves, envelopePointsAreJoinedByLines)
{
    const double values[] = {0, 1, 3};
    double next = 0;
    EXPECT_EQ(CoreButl::envsv(15, 3, values, 10, next, false), 2);
    EXPECT_EQ(next, 3);
    EXPECT_EQ(CoreButl::envsv(50, 3, values, 10, next, false), 3);
    EXPECT_EQ(CoreButl::envsv(-5, 3, values, 10, next, true), 1);
    EXPECT_EQ(CoreButl::envsv(NAN, 3, values, 10, next, false), 0);
}

TEST(Curves, rootsExpandToTheirPolynomial)
{
    CoreArry<double> roots(3), polynomial;
    roots[0] = 1, roots[1] = 2, roots[2] = 3;
    CoreButl::prdex(roots, polynomial);
    const double expected[] = {-6, 11, -6, 1};    // (z - 1)(z - 2)(z - 3)
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(polynomial[i], expected[i]);
}

TEST(Words, arePaddedCutAndSplit)
{
    EXPECT_EQ(CoreButl::lpad_("7", 3, '0'), "007");
    EXPECT_EQ(CoreButl::lpad_("1234", 3, '0'), "123");
    EXPECT_EQ(CoreButl::cpad_("ab", 5, '.'), "..ab.");
    EXPECT_EQ(CoreButl::sbstr("abc", 4, 1), " ");
    EXPECT_EQ(CoreButl::sbstr("abc", 0, 2), "ab");
    EXPECT_EQ(CoreButl::rplce("a.b.c", ".", ".."), "a..b..c");
    EXPECT_EQ(CoreButl::getby(1536), "1.5 kB");
    EXPECT_EQ(CoreButl::order(-0.5, CoreButl::dCsortscale), "000009999.5000000000");
    std::vector<CoreAnsx> parts;
    CoreButl::spltb("a;;b", ";", parts);
    EXPECT_EQ(parts, (std::vector<CoreAnsx>{"a", "", "b"}));
}

TEST(Words, pathsAreSplitIntoFolderNameAndExtension)
{
    EXPECT_EQ(CoreButl::getpt("C:\\a/b.c.xml"), "C:\\a/");
    EXPECT_EQ(CoreButl::getfn("/a/b.c.xml", true), "b.c");
    EXPECT_EQ(CoreButl::getfn("/a/Vocals: warm.xml", true), "Vocals: warm");
    EXPECT_EQ(CoreButl::getfn("Vocals: warm.xml", true), "Vocals: warm");
    EXPECT_EQ(CoreButl::getfn("C:a.xml", true), "a");
    EXPECT_EQ(CoreButl::getfn("A: dry.xml", true), "A: dry");
    EXPECT_EQ(CoreButl::getfn("2:Chorus.xml", true), "2:Chorus");
    EXPECT_EQ(CoreButl::getfx("/a.b/c"), "");
    EXPECT_EQ(CoreButl::getfx("/a.b/c.v2p"), ".V2P");
    EXPECT_EQ(CoreButl::setfx("/a.b/c", ".XML"), "/a.b/c.xml");
    EXPECT_EQ(CoreButl::rnfle("/a/b.xml", "_1", true), "b_1.xml");
    EXPECT_EQ(CoreButl::getvs("/a/amp.xml", 2), "/a/amp_01.xml");
    EXPECT_EQ(CoreButl::getvs("/a/amp_09.xml", 2), "/a/amp_10.xml");
}
