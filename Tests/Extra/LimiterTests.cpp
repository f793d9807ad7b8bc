/*
 * Feeds a limiter steps, peaks and invalid samples and compares its output with values worked out
 * by formula, for a ceiling of 1.0. The first test goes through the extrbridge functions, where
 * one handle links creation, processing, metering and release. The others set up a Limiter
 * directly and then pass it one mono block, so that its state starts fresh in each case.
 */
#include "CoreBesh.h"
#include "Limiter.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace {

constexpr double twoInDecibels = 6.020599913279624;

std::vector<double> limited(Limiter& limiter, std::vector<double> sound)
{
    limiter.setNumChans(1);
    double* channel = sound.data();
    limiter.process(&channel, static_cast<int>(sound.size()));
    return sound;
}

TEST(Limiter, holdsTheCeilingFromTheFirstSampleAndReportsItsGainReduction)
{
    void* handle = nullptr;
    extrbridge_hlmti(&handle, 3, 512, 44100, 1, false);

    // The right channel gets the gain of the loud left one. The limiter ignores the third channel.
    std::vector<double> left(512, 2.0), right(512, -0.5), third(512, 3.0);
    double* channels[] = {left.data(), right.data(), third.data()};
    extrbridge_hlmtp(handle, channels, 512);
    EXPECT_EQ(left, std::vector<double>(512, 1.0));
    EXPECT_EQ(right, std::vector<double>(512, -0.25));
    EXPECT_EQ(third, std::vector<double>(512, 3.0));

    // Reading also resets the meter: the first call reports the halved gain as -6.02 dB, the
    // second 0. The start value of 1.0 would show a call that writes nothing.
    for (const double expected : {-twoInDecibels, 0.0}) {
        double reduction = 1.0;
        extrbridge_hlmtg(handle, &reduction);
        EXPECT_NEAR(reduction, expected, 1e-9);
    }
    extrbridge_hlmtf(handle);
}

TEST(Limiter, doesntReduceSoundBelowTheCeiling)
{
    Limiter limiter;
    limiter.setGain(twoInDecibels);
    for (const double sample : limited(limiter, std::vector<double>(100, 0.4)))
        ASSERT_NEAR(sample, 0.8, 1e-9);
    EXPECT_EQ(limiter.getGainReductionDb(), 0.0);
}

TEST(Limiter, coversNinetyNinePercentOfAStepInTheAttackTime)
{
    Limiter limiter;
    limiter.setSampleRate(11025);
    limiter.setOversample(1);
    limiter.setAttackTime(40.0);    // 441 samples at this rate
    // The follower has then reached 99% of 2.0, so the gain is 1 / 1.98 and the last sample leaves
    // at about 1.0101, still above the ceiling.
    EXPECT_NEAR(limited(limiter, std::vector<double>(441, 2.0)).back(), 2.0 / (0.99 * 2.0), 1e-9);
}

// After a peak of 100, the gain of a quiet sound shows how far the limiter's three followers have fallen.
TEST(Limiter, recoversInTheReleaseTimeOrWithTheTempo)
{
    struct Case {
        bool withTempo;
        std::vector<double> tempos;
        double expectedMilliseconds;
    };
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // With auto release, 120 beats per minute give 125 ms, a quarter of a beat. Until a valid
    // tempo arrives, 120 ms apply, and an invalid one leaves the earlier value in place.
    for (const Case& example : {Case{false, {120.0}, 200.0},
                                {true, {}, 120.0},
                                {true, {90.0, 120.0}, 125.0},
                                {true, {0.0, -5.0, nan}, 120.0},
                                {true, {120.0, 0.0}, 125.0}}) {
        Limiter limiter;
        limiter.setAutoRelease(example.withTempo);
        limiter.setReleaseTime(200.0);
        for (const double tempo : example.tempos)
            limiter.setTempo(tempo);

        std::vector<double> sound(10000, 1e-9);
        sound[0] = 100.0;
        const std::vector<double> out = limited(limiter, sound);
        for (const int sample : {10, 500, 2000, 4000, 9999}) {
            // Counts elapsed release times. At 200 ms, sample 2000 gives 0.227, where the three
            // terms are about 1.5, 3.7 and 10.6, so the slowest sets the gain.
            const double times = sample / (44.1 * example.expectedMilliseconds);
            const double level = std::max({1.0, 100.0 * std::pow(0.01, times / 0.25),
                                           30.0 * std::pow(0.01, times / 0.5), 30.0 * std::pow(0.01, times)});
            EXPECT_NEAR(out[sample] * level, 1e-9, 1e-15) << example.expectedMilliseconds << " " << sample;
        }
    }
}

TEST(Limiter, recoversFromInfiniteOrInvalidSamples)
{
    Limiter limiter;
    // The samples after the infinity last about 45 release times, enough for the gain to settle at
    // exactly one half again.
    limiter.setReleaseTime(1.0);
    std::vector<double> sound(2000, 2.0);
    sound[10] = std::numeric_limits<double>::quiet_NaN();
    sound[20] = std::numeric_limits<double>::infinity();
    EXPECT_EQ(limited(limiter, sound).back(), 1.0);
}

}
