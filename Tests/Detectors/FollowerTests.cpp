#include "CoreEnvf.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

using Settings = CoreEnvf::SETTINGS;

constexpr int rate = 48000;
constexpr int period = 480;

double sineAt(int sample, double frequency = 1000)
{
    return 0.5 * std::sin(2 * CoreButl::dCpi * frequency * sample / rate);
}

// What a follower of no program reads after some seconds of a sine.
double levelOfSine(Settings settings, int seconds, double frequency = 1000)
{
    settings.rate = rate;
    CoreEnvf follower(std::make_shared<CorePool>());
    follower.setvl(settings);
    for (int i = 0; i < seconds * rate; ++i) {
        follower.setfi(sineAt(i, frequency));
        if ((i + 1) % period == 0)
            follower.updte(false);
    }
    return follower.getou();
}

}

TEST(Follower, TypesReadASine)
{
    const struct {
        int type;
        double level;
    } ownDetectors[] = {
        {0, 0.437555},  {1, 0.451260},  {2, 0.5},       {3, 0.686496},  {4, 0.637422},  {5, 0.437648},
        {7, 0.686045},  {8, 0.499866},  {15, 0.639327}, {19, 0.639319}, {20, 0.498799}, {25, 0.499721},
        {30, 0.353553}, {31, 0.588275}, {32, 0.443091}, {33, 0.495157}, {36, 0.588000}, {37, 0.443026},
    };
    for (const auto& [type, level] : ownDetectors) {
        const Settings settings{.exponent = type,
                                .tminattack = 240,
                                .tminrelease = 2400,
                                .smooth = 0.01,
                                .overshoot = 0.1,
                                .order = 3,
                                .tminchargerelease = 480};
        EXPECT_NEAR(levelOfSine(settings, 1), level, 1e-6) << "type " << type;
    }

    const struct {
        int type;
        double level;
    } detectorObjects[] = {{38, 0.4994}, {41, 0.5001}, {42, 0.5001}, {43, 0.5000}, {47, 0.4961}};
    for (const auto& [type, level] : detectorObjects)
        EXPECT_NEAR(levelOfSine({.exponent = type}, 2), level, 0.001) << "type " << type;
}

TEST(Follower, LoudnessTypesReadASine)
{
    const double own = levelOfSine({.exponent = 46}, 6);
    EXPECT_NEAR(own, 0.5, 0.001);
    EXPECT_NEAR(decibelsOf(levelOfSine({.exponent = 49}, 6)), decibelsOf(own), 0.1);
    EXPECT_NEAR(decibelsOf(levelOfSine({.exponent = 52}, 6)), -6.11, 0.01);
    EXPECT_NEAR(decibelsOf(levelOfSine({.exponent = 46}, 6, 100)), -7.85, 0.01);
}
