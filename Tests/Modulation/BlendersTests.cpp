#include "CoreBfun.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

struct Pair {
    double left, right;
};

Pair blended(const CoreAnsx& key, double a, double b, Pair pair)
{
    CoreBgfn::CoreFext values{.a = a, .b = b};
    const CoreBgfn* function = DataBgfn().getgf(key);
    function->xtfun(values);
    function->prcss(values, &pair.left, &pair.right, 1);
    return pair;
}

}

TEST(StereoFunctions, matchTheirFormulas)
{
    const double half = std::sqrt(0.5);
    const double trimmed = std::pow(0.75, 0.5);    // gain with half the decibels of 0.75
    struct Case {
        const char* key;
        double a, b;
        Pair result;    // result for the samples 1 and 0.5
    };
    const Case cases[] = {
        {"dynamiceq", 0.75, 0.5, {0.75, 0.75}},
        {"dynamiceq", 0.4, 0.5, {0.5, 0.5}},
        {"", 1, 1, {0.5, 0.5}},
        {"stereo link", 0.5, 0, {0.875, 0.625}},
        {"simple compressor", 0.75, 0.5, {0.5, 0.25}},
        {"mute left", 0, 0, {0, 0.5}},
        {"mute right", 0, 0, {1, 0}},
        {"cross mute left", 0, 0, {0, 1}},
        {"cross mute right", 0, 0, {0.5, 0}},
        {"mono left", 0, 0, {1, 1}},
        {"mono right", 0, 0, {0.5, 0.5}},
        {"dynamiceq mute left", 0.75, 0.5, {0, 0.75}},
        {"dynamiceq mute right", 0.75, 0.5, {0.75, 0}},
        {"stereo phase flip", 0.6, 0.5, {-1, 0.5}},
        {"stereo gain", 0.5, 0.75, {0.5, 0.375}},
        {"stereo gain pad", 0.5, 0.75, {1, 0.75}},
        {"stereo pan", 0, 1, {1, 0.5}},
        {"stereo pan", 0.5, 0.5, {1.5 * half, 1.5 * half}},
        {"pan", 0, 0, {std::sqrt(2), 0}},
        {"pan", 0.5, 0, {1, 0.5}},
        {"spread", 0.75, 0.5, {0.75 * trimmed + 0.25 / trimmed, 0.75 * trimmed - 0.25 / trimmed}},
        {"gain+", 0.5, 0, {2, 1}},
        {"gain+", 0, 0, {0, 0}},
        {"mono", 0, 0, {1.5, 1.5}},
        {"tessil stereo pad", 1, 0.5, {3.97619, 0.313601}},
        {"ms stereo pan", 0, 1, {1, 0.5}},
        {"ms pan", 0.5, 0, {1, 0.5}},
        {"hold gain pad", 0.75, 0.25, {0.5, 0.25}},
        {"ms hold gain pad", 0.75, 0.25, {0.5, 0.25}},
        {"ms encoding", 0, 0, {1.5, 0.5}},
        {"ms decoding", 0, 0, {0.75, 0.25}},
        {"ms swap encoding", 0, 0, {0.5, 1.5}},
        {"ms swap decoding", 0, 0, {0.75, -0.25}},
        {"ms hold gain pad trim", 0.75, 0.5, {0.8125, 0.3125}},
        {"ms bx", 0, 0.5, {0.75, 0.75}},
        {"ms bx", 1, 0.5, {1.25, 0.25}},
        {"swap", 0, 0, {0.5, 1}},
        {"s bx", 0, 0.5, {1, 0.5}},
        {"s bx", 0.7, 0, {1, 0.5}},
        {"m gain", 0, 0.5, {0.625, 0.125}},
        {"s gain", 0, 0.5, {0.875, 0.625}},
        {"gain bipolar left", 1, 0.5, {2, 0.5}},
        {"gain bipolar right", 0.5, 0.5, {1, 0.5}},
        {"gain unipolar left", 1, 0.5, {2, 0.5}},
        {"gain unipolar right", 1, 0.5, {1, 1}},
        {"-gain unipolar left", 1, 0.5, {0.5, 0.5}},
        {"-gain unipolar right", 1, 0.5, {1, 0.25}},
    };
    for (const Case& c : cases) {
        const Pair result = blended(c.key, c.a, c.b, {1, 0.5});
        EXPECT_NEAR(result.left, c.result.left, 1e-5) << c.key << ' ' << c.a;
        EXPECT_NEAR(result.right, c.result.right, 1e-5) << c.key << ' ' << c.a;
    }
}

TEST(Blender, followsItsSources)
{
    const auto sources = std::make_shared<DataSrce>();
    sources->zero_();
    CoreBfun blender(sources);
    const auto result = [&] {
        Pair pair{1, 1};
        blender.prcss(pair.left, pair.right);
        return std::vector{pair.left, pair.right};
    };
    EXPECT_EQ(result(), (std::vector<double>{1, 1}));

    blender.setvl("0", "0.5", "stereo gain");
    EXPECT_EQ(result(), (std::vector<double>{0.5, 0.75}));

    blender.setvl("DNM1", "ON", "stereo gain");
    const auto source = sources->getsc("DNM1");
    source->setvl(0.41421356);
    EXPECT_EQ(result()[0], 0) << "until the next update";
    blender.updte();
    EXPECT_NEAR(result()[0], 0.70710678, 1e-8);
    EXPECT_EQ(result()[1], 1);
    source->setvl(NAN);
    blender.updte();
    EXPECT_NEAR(result()[0], 0.70710678, 1e-8);

    blender.setvl();
    EXPECT_EQ(result(), (std::vector<double>{1, 1}));
}
