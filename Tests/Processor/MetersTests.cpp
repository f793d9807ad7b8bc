#include "Clock.h"
#include "CorePrcs.h"

#include <cmath>
#include <gtest/gtest.h>

// Meters are calibrated for sines. So those that measure power show 3 dB more than the level of a constant
// signal.
TEST(Meters, everyTypeShowsTheLevelOfASteadySignal)
{
    constexpr int rate = 8000;
    std::vector<double> steady(20 * rate, 0.5), silence(20 * rate);
    for (const auto& [type, decibels] : {std::pair(0, -6.02), {2, -6.02}, {4, -3.01}, {8, -3.01}}) {
        SCOPED_TRACE(type);
        LevelMeters meters(std::make_shared<CorePool>());
        meters.setmt(static_cast<short>(type), rate);
        EXPECT_TRUE(meters.running());
        meters.feed(LevelMeters::outputLeft, steady.data(), std::ssize(steady));
        EXPECT_EQ(meters.source(LevelMeters::outputLeft), -1) << "nobody reads them yet";

        meters.ask();
        meters.feed(LevelMeters::outputLeft, steady.data(), std::ssize(steady));
        meters.feed(LevelMeters::wetMono, Stereo{steady.data(), silence.data()}, std::ssize(steady));
        meters.publish(std::ssize(steady));
        EXPECT_NEAR(meters.decibels(LevelMeters::outputLeft), decibels, 0.1);
        EXPECT_EQ(meters.decibels(LevelMeters::outputRight), CoreButl::dCdbmin);
        EXPECT_NEAR(meters.source(LevelMeters::wetMono), std::sqrt(0.5) - 1, 0.01);
    }
    LevelMeters off(std::make_shared<CorePool>());
    off.setmt(-1, rate);
    EXPECT_FALSE(off.running());
}

TEST(Meters, anOverloadIsShownForTenSeconds)
{
    struct Metered : CorePrcs {
        Metered() : CorePrcs({.pool = std::make_shared<CorePool>()}, {.text = "<MASTER/>"})
        {
            boot.pending = false;
        }
        bool shown(double secondsAgo)
        {
            overload.happened = true;
            overload.time = steadySeconds() - secondsAgo;
            notices.processed = true;
            EXPECT_TRUE(updld());
            EXPECT_FALSE(updld());
            return overload.shown;
        }
    } processor;
    EXPECT_TRUE(processor.shown(9));
    EXPECT_FALSE(processor.shown(11));
}

TEST(Meters, theTestSignalIsASine)
{
    double samples[4];
    CorePrcs::getsn(4, samples, 1, 4);
    for (const int i : {0, 1, 2, 3})
        EXPECT_NEAR(samples[i], (std::array{0, 1, 0, -1})[i], 1e-12);
}
