#include "CoreButl.h"
#include "CoreEnvu.h"
#include "CoreWvfr.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

using CoreEnlc = CoreEnvu::CoreEnlc;

CoreArry<double> signalOf(const CoreEnlc& tone)
{
    CoreArry<double> signal;
    CoreEnvu::ctnmn(signal, tone);
    return signal;
}

void expectStretch(const CoreArry<double>& signal, int from, int to, double value)
{
    for (int i = from; i < to; ++i)
        ASSERT_NEAR(signal[i], value, 1e-7) << "sample " << i;
}

}

TEST(Tones, eachLevelIsAStepWithItsBursts)
{
    CoreEnlc tone{.tonetype = CoreEnvu::sine,
                  .rate = 48000,
                  .period = 1000,
                  .tonelength = 0.01,
                  .pause = 0.005,
                  .levels = 2,
                  .levelstep = 6};
    const auto attacks = signalOf(tone);
    ASSERT_EQ(attacks.size(), 2 * 960u);
    expectStretch(attacks, 0, 241, 0);
    EXPECT_NEAR(attacks[240 + 12], 1, 1e-12);
    expectStretch(attacks, 720, 960 + 240, 0);
    EXPECT_NEAR(attacks[960 + 240 + 12], std::pow(10, -0.3), 1e-12);

    tone.release = true;
    tone.secondlength = 0.02;
    tone.secondoffset = -20;
    const auto releases = signalOf(tone);
    ASSERT_EQ(releases.size(), 2 * 1920u);
    EXPECT_NEAR(releases[720 + 12], 0.1, 1e-12);
}

TEST(Tones, aHoldSeriesKeepsItsFirstLevel)
{
    CoreEnlc tone{.tonetype = CoreEnvu::constant,
                  .rate = 48000,
                  .tonelength = 0.01,
                  .pause = 0.005,
                  .levels = 2,
                  .levelstep = 6,
                  .release = true,
                  .secondlength = 0.02,
                  .secondoffset = -20,
                  .holdseries = true,
                  .holdtimes = CoreArry<double>(2)};
    tone.holdtimes[0] = 0.005;
    tone.holdtimes[1] = 0.01;
    const auto signal = signalOf(tone);
    ASSERT_EQ(signal.size(), 7680u);
    expectStretch(signal, 4080, 4320, 1);
    expectStretch(signal, 4320, 5520, 0.0501187);
    expectStretch(signal, 5520, 5760, 0);

    tone.holdtimes[1] = 1;    // this hold time is longer than both bursts together
    const auto held = signalOf(tone);
    expectStretch(held, 1920 + 240, 1920 + 240 + 1440, 1);
    expectStretch(held, 1920 + 240 + 1440, 2 * 1920 + 240, 0);
}

TEST(Tones, aSquareFollowsTheSine)
{
    double burst[4];
    CoreEnvu::ctone(burst, {.tonetype = CoreEnvu::square, .rate = 4000, .period = 1000}, 0.5);
    EXPECT_EQ(std::vector(burst, burst + 4), (std::vector{0.0, 0.5, 0.5, -0.5}));
}

TEST(Tones, areWrittenToBothChannels)
{
    TemporaryFolder folder;
    const auto files = std::make_shared<CoreFsys>(std::make_shared<CorePool>(), folder / "");
    const CoreEnvu builder(files->getpl(), files);
    const CoreEnlc tone{
        .tonetype = CoreEnvu::constant, .rate = 1000, .tonelength = 0.002, .pause = 0.001, .levels = 1};
    ASSERT_TRUE(builder.ctnmn("tone.wav", tone));
    EXPECT_FALSE(builder.ctnmn("missing/tone.wav", tone));

    CoreWvfr reader(files);
    reader.open_("tone.wav", true);
    double left[4], right[4];
    EXPECT_EQ(reader.getdt(4, left, right), 4);
    EXPECT_EQ(std::vector(left, left + 4), (std::vector{0.0, 1.0, 1.0, 0.0}));
    EXPECT_EQ(std::vector(right, right + 4), std::vector(left, left + 4));
}

TEST(Tones, areFoundInARecording)
{
    const double recording[] = {0, 0.0316, 0.0317, 1};
    EXPECT_EQ(CoreEnvu::tstrt(recording, 0), 2);
    EXPECT_EQ(CoreEnvu::tstrt(std::span(recording).first(2), 0), 2) << "there is none";

    const double turning[] = {0.2, 0.8, 0.75, 0.5, 0.7};
    EXPECT_EQ(CoreEnvu::tlocl(turning, 0, false, 0.1), 3);
    EXPECT_EQ(CoreEnvu::tlocl(turning, 2, true, 0.1), 4);
    EXPECT_EQ(CoreEnvu::tlocl(turning, 0, false, 0.5), 5);
}
