#include "CoreDlyx.h"
#include "CoreDynm.h"
#include "CoreEnv_.h"
#include "CoreLfo_.h"
#include "Levels.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::DoubleNear;
using testing::ElementsAre;

struct Units : testing::Test {
    Units() { sources->zero_(); }

    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();
    CoreSptr<CoreSrce> output = std::make_shared<CoreSrce>("OUT");
};

}

TEST_F(Units, lfoQuantizesItsRateToTheTempo)
{
    const auto rateOutput = std::make_shared<CoreSrce>("RATE");
    CoreLfo_ lfo(sources, output, rateOutput);
    lfo.setvl({.minrate = 1, .maxrate = 5, .ratequantize = 4, .ratename = "0.2", .shape = "Triang"});

    lfo.updte(0, 120);
    for (int i = 0; i < 100; ++i)
        lfo.updte(0.01, 120);
    EXPECT_NEAR(output->getvl(), 0.5, 1e-9);
    EXPECT_NEAR(rateOutput->getvl(), -0.71875, 1e-9);

    lfo.updte(0, 0);    // there is nothing to quantize to without a tempo
    EXPECT_NEAR(rateOutput->getvl(), 2 * 3.4 / 24 - 1, 1e-9);
}

TEST_F(Units, lfoStartsAtItsPhaseAndWraps)
{
    CoreLfo_ lfo(sources, output, std::make_shared<CoreSrce>("RATE"));
    lfo.setvl({.minrate = 2, .maxrate = 2, .shape = "Rise S"});
    std::vector<double> seen;
    for (int i = 0; i < 5; ++i) {
        lfo.updte(0.25, 120);
        seen.push_back(output->getvl());
    }
    EXPECT_THAT(seen, ElementsAre(1, 0, -1, 0, -1));

    // A source at its top shifts the phase by `phasefactor` degrees, and at its bottom not at all. An update
    // with the same value shifts nothing more.
    const auto shift = sources->getsc("MIX1");
    shift->setvl(1);
    lfo.setvl({.shape = "Rise S", .phasefactor = 90, .phasename = "MIX1"});
    for (const auto& [position, phase] : {std::pair(1.0, 0.5), {1.0, 0.5}, {0.0, 0.25}, {-1.0, 0.0}}) {
        shift->setvl(position);
        lfo.updte(0.25, 120);
        EXPECT_DOUBLE_EQ(output->getvl(), phase);
    }

    lfo.setmn(5);
    EXPECT_EQ(lfo.settings().maxrate, 5);
    lfo.setmx(1);
    EXPECT_EQ(lfo.settings().minrate, 1);
}

TEST_F(Units, lfoRunsOnAfterInfiniteOrInvalidSourceValues)
{
    const auto rateOutput = std::make_shared<CoreSrce>("RATE");
    const auto moves = sources->getsc("MIX1");
    CoreLfo_ lfo(sources, output, rateOutput);
    for (const auto& [ratename, phasename] : {std::pair("MIX1", ""), {"ON", "MIX1"}})
        for (const double value : {HUGE_VAL, -HUGE_VAL, std::nan(""), 1e300}) {
            lfo.setvl({.minrate = 1,
                       .maxrate = 1,
                       .ratename = ratename,
                       .shape = "Rise S",
                       .phasefactor = 90,
                       .phasename = phasename});
            lfo.setmx(3);
            moves->setvl(value);
            lfo.updte(0.01, 120);
            EXPECT_TRUE(std::isfinite(output->getvl())) << value;

            moves->setvl(0);
            lfo.updte(0.01, 120);
            const double before = output->getvl(), hertz = 12 * (rateOutput->getvl() + 1);
            lfo.updte(0.01, 120);
            EXPECT_GT(hertz, 1.9) << value;
            EXPECT_NEAR(output->getvl() - before, 0.02 * hertz, 1e-9) << value;
        }
}

TEST_F(Units, envelopeRunsThroughItsSegments)
{
    const auto key = sources->getsc("MIX1");
    key->setvl(-1);
    CoreEnv_ envelope(sources, output);
    envelope.setvl({.activationname = "MIX1",
                    .deactivationname = "MIX2",
                    .levels = {0.2, 1, 0.6, 0.5},
                    .times = {1000, 500, 0, 500},
                    .curves = {2, 1, 1, 1},
                    .levelfactor = 1,
                    .timefactor = 1,
                    .levelname = "ON",
                    .timename = "ON"});
    const auto release = sources->getsc("MIX2");
    release->setvl(-1);
    const auto levelsOfNext = [&](int updates) {
        std::vector<double> levels;
        for (int i = 0; i < updates; ++i) {
            envelope.updte(250);
            levels.push_back(toUnipolar(output->getvl()));
        }
        return levels;
    };
    const auto near = [](double level) { return DoubleNear(level, 1e-12); };

    EXPECT_THAT(levelsOfNext(1), ElementsAre(0));
    key->setvl(0);
    EXPECT_THAT(levelsOfNext(5), ElementsAre(near(0.2), near(0.55), near(0.8), near(0.95), near(1)));
    EXPECT_THAT(levelsOfNext(5), ElementsAre(near(0.8), near(0.6), near(0.5), near(0.5), near(0.5)));
    release->setvl(0);
    EXPECT_THAT(levelsOfNext(3), ElementsAre(near(0.25), near(0), near(0)));

    // Changed settings take effect only after `rfrvl`. `setvl` without arguments switches the envelope off.
    key->setvl(-1);
    levelsOfNext(1);
    envelope.settings().levels[0] = 0.7;
    key->setvl(1);
    EXPECT_THAT(levelsOfNext(1), ElementsAre(near(0.2)));
    envelope.rfrvl();
    EXPECT_THAT(levelsOfNext(1), ElementsAre(near(0.7)));
    envelope.setvl();
    EXPECT_THAT(levelsOfNext(1), ElementsAre(0));
}

TEST_F(Units, envelopeNeverOvershootsAShortSegment)
{
    CoreEnv_ envelope(sources, output);
    envelope.setvl({.activationname = "ON",
                    .levels = {0, 1, 0.5, 0.5},
                    .times = {10, 10, 10, 10},
                    .levelfactor = 1,
                    .timefactor = 1,
                    .levelname = "ON",
                    .timename = "ON"});
    for (int i = 0; i < 10; ++i) {
        envelope.updte(250);
        EXPECT_LE(output->getvl(), 1);
    }
    EXPECT_EQ(output->getvl(), 0);
}

TEST_F(Units, dynamicsPublishTheGain)
{
    const double tenDecibelsDown = toBipolar(gainOf(-10));
    const CoreAnsx threshold = CoreAnsx().sprintf("%.17g", tenDecibelsDown);
    const struct {
        const char* what;
        CoreDynm::Settings settings;
        double gain;    // decibels
    } cases[] = {
        {"compressor", {.rationame = "0.5", .rangelimit = 40}, -5},
        {"expander", {.rationame = "0.5", .expander = true, .rangelimit = 40}, 10},
        {"knee", {.rationame = "0.5", .curve = 2, .rangelimit = 20}, -3.75},
        {"pad", {.rationame = "0.5", .rangelimit = 4, .gainpad = 6}, 4},
        {"no range", {.rationame = "0.0", .expander = true, .gainpad = 6}, 6},
        {"endless expansion", {.rationame = "0.0", .expander = true, .rangelimit = 40}, 96.32},
    };
    CoreDynm dynamics(sources, output);
    dynamics.updte();
    EXPECT_EQ(output->getvl(), -1);
    for (auto [what, settings, gain] : cases) {
        settings.thresholdname = threshold;
        settings.inputname = "ON";
        dynamics.setvl(settings);
        dynamics.updte();
        EXPECT_NEAR(decibelsOf(toUnipolar(output->getvl())), gain, 1e-9) << what;
    }

    dynamics.settings().thresholdname = "ON";    // the input isn't above the threshold, so the gain is 1
    dynamics.rfrvl();
    dynamics.updte();
    EXPECT_EQ(output->getvl(), 1);

    dynamics.setrc(4);
    EXPECT_EQ(dynamics.getrc(), 4);
    dynamics.setrc(0);
    EXPECT_FALSE(dynamics.settings().curve);
}

TEST(DelayCurve, turnsControlValuesIntoDelayTimes)
{
    const struct {
        const char* key;
        double a, b, tempo, microseconds;
    } cases[] = {
        {"+a(1ms) range b", 1, 250000, 120, 250000},
        {"+a(1ms) range b", 0, 250000, 0, 125000},
        {"+a(1ms) range b", 1, 1960, 120, 2000},
        {"+a(1ms) range b", 1, 1940, 120, 1000},
        {"+a(1000ms) range b", 0.98, 1000000, 120, 1000000},
        {"LEMON", 1, 1960, 120, 2000},
        {"lemon", 1, -1, 120, 31250},
        {"lemon", 0, -1, 120, 500000},
        {"lemon", -0.7, -1, 120, 2000000},
        {"lemon", -0.7, -0.7, 120, 3000000},
        {"lemon", -1, 0, 120, 0},
        {"lemon", 1, -1, 0, 0},
        {"lemon quantize 4", 1, 1300000, 120, 1000000},
        {"lemon quantize 4", 0.5, 1000000, 120, 500000},
        {"lemon quantize 64", 1, 1000000, 0, 0},
        {"lfo", 0, 1000, 0, 500},
        {"21 values", -1, 0, 120, 0},
        {"21 values", 1, 0, 120, 50000},
    };
    for (const auto& [key, a, b, tempo, microseconds] : cases)
        EXPECT_NEAR(DataDlgf().getgf(key)->xtfun(a, b, tempo), microseconds, 1e-6)
            << key << " " << a << " " << b;
}

TEST_F(Units, delayerDelaysTheSoundByItsSettings)
{
    constexpr int rate = 48000;
    CoreDlyx delayer(pool, sources, output);
    const auto delays = [&](bool behindLoop = false) {
        std::pair<int, int> found = {-1, -1};
        delayer.updte(rate, 120);
        for (int i = 0; i < 1000; ++i) {    // plays until the fade to the new delay has ended
            double left = 0, right = 0;
            delayer.prcss(left, right);
        }
        for (int i = 0; i < 1000; ++i) {
            double left = i == 0, right = i == 0;
            delayer.prcss(left, right);
            if (behindLoop)
                delayer.makeUp(left, right);
            if (left == 1)
                found.first = i;
            if (right == 1)
                found.second = i;
        }
        return found;
    };

    EXPECT_EQ(delays(), std::pair(0, 0));
    EXPECT_FALSE(delayer.isact());

    delayer.setvl({.delay = 1'000'000'000'000}, rate);    // a damaged session may hold such a delay
    EXPECT_TRUE(delayer.isact());

    delayer.setvl({.delay = 10000}, rate);
    EXPECT_EQ(delays(), std::pair(480, 480));
    EXPECT_EQ(output->getvl(), 1);

    delayer.setvl({.delay = 10000, .delayname = "0.0", .muteleft = true}, rate);
    EXPECT_EQ(delays(), std::pair(0, 240));
    delayer.setco(-100);
    EXPECT_EQ(delays(), std::pair(0, 140));
    EXPECT_EQ(delays(true), std::pair(0, 240));
    delayer.setco(-300);    // takes away more than the whole delay
    EXPECT_EQ(delays(), std::pair(0, 0));
    EXPECT_EQ(delays(true), std::pair(0, 240));

    for (const auto& [beyond, told] : {std::pair("1000", 480), {"-1000", 0}}) {
        delayer.setvl({.delay = 10000, .delayname = beyond}, rate);
        delayer.updte(rate, 120);
        EXPECT_EQ(delayer.getdl(), told);
    }

    delayer.setvl({.delay = 10000}, rate);
    delayer.setfn("ON", "5000", "+a(1ms) range b");
    delayer.setfn("ON", "ON", "0");
    EXPECT_EQ(delays(), std::pair(240, 240));
    EXPECT_NEAR(output->getvl(), 0, 1e-12);
    delayer.setfn("ON", "8000", "+a(1ms) range b");
    EXPECT_EQ(delays(), std::pair(480, 480));
}
