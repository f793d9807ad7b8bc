#include "CoreEleq.h"
#include "Levels.h"
#include "ReferenceSound.h"

#include <gtest/gtest.h>

namespace {

using Fit = CoreEleq::Fit;
constexpr int rate = 48000, size = 8192;

Samples impulse(double height = 1)
{
    Samples samples(1000);
    samples[0] = height;
    return samples;
}

Samples lowPass()
{
    Samples samples(1000);
    for (int i = 0; i < 1000; ++i)
        samples[i] = 0.3 * std::pow(0.7, i);
    return samples;
}

// Returns the filter's gain at a frequency, in decibels.
double gainAt(const Samples& filter, double frequency)
{
    const long bin = std::lround(frequency * size / rate);
    return decibelsOf(bin == 0 ? std::abs(filter[0]) : std::hypot(filter[2 * bin], filter[2 * bin + 1]));
}

struct Result {
    bool made;
    Samples filter;
};
Result fitted(const Samples& measured, const Samples& target, const Fit& fit)
{
    Samples spectrum(size), filter(size);
    testing::internal::CaptureStdout();
    const bool made = CoreEleq::eqcal(spectrum, filter, measured, target, fit);
    const std::string listing = testing::internal::GetCapturedStdout();
    EXPECT_EQ(listing.starts_with("A(0) FREQ(0) - X(0.000000) Y("), made) << listing.substr(0, 80);
    return {made, filter};
}

}

// A minimum-phase filter of two taps turns a one-pole low-pass into an impulse. With any other phase, the
// result would be spread over several samples.
TEST(Equalisation, undoesAFilterWithoutDelay)
{
    Samples signal = lowPass();
    testing::internal::CaptureStdout();
    CoreEleq::eqcaf(std::make_shared<CorePool>(), signal, impulse(), {.rate = rate, .bandFraction = 0.002});
    testing::internal::GetCapturedStdout();
    EXPECT_NEAR(signal[0], 1, 0.02);
    for (size_t i = 1; i < signal.size(); ++i)
        EXPECT_NEAR(signal[i], 0, 0.02) << i;
}

TEST(Equalisation, appliesEachOfItsSettings)
{
    CoreList<CoreEleq::CSVFREQPRESSURE> levels;
    for (const auto& [frequency, level] : {std::pair(100, -6.0), {1000, -6.0}, {10000, 3.0}, {20000, 3.0}}) {
        auto* wanted = levels.bnset(CoreButl::order(frequency, CoreButl::dCsortscale));
        wanted->freq = frequency;
        wanted->pressure = level;
    }
    struct Case {
        const char* name;
        Fit fit;
        double low, middle, high;    // gain in decibels at 200 Hz, 2 kHz and 15 kHz
    };
    for (const Case& c : {
             Case{"all", {}, 20, 20, 20},
             Case{"half", {.amount = 0.5}, 14.807, 14.807, 14.807},
             Case{"none", {.edgeFraction = 0.5, .amount = 0}, 0, 0, 0},
             Case{"levels", {.levels = &levels}, -6, -3.4, 3},
             Case{"smooth", {.smoothing = 3}, 20, 20, 20},
             Case{"low end", {.lowLimit = 800}, 0, 20, 20},
             Case{"high end", {.rampStart = 5000}, 20, 20, 0},
             Case{"ramp", {.rampStart = 500, .rampEnd = 8000}, 20, 10, 0},
             Case{"limits", {.segmentLimit = 3, .firstSegmentLimit = 6, .crossingLimit = 4}, 4, 4, 4},
         }) {
        SCOPED_TRACE(c.name);
        Fit fit = c.fit;
        fit.rate = rate;
        fit.bandFraction = 0.01;
        const auto [made, filter] = fitted(impulse(0.1), impulse(), fit);
        EXPECT_TRUE(made);
        EXPECT_NEAR(gainAt(filter, 200), c.low, 0.2);
        EXPECT_NEAR(gainAt(filter, 2000), c.middle, 1);
        EXPECT_NEAR(gainAt(filter, 15000), c.high, 0.1);
    }
}

// The filter has to bring both ends of the response to the level of its middle, and leave the middle
// unchanged.
TEST(Equalisation, fadesTheLowestAndHighestBandsToOneLevel)
{
    const auto [made, filter] = fitted(
        lowPass(), lowPass(), {.rate = rate, .bandFraction = 0.005, .edgeFraction = 0.1, .density = 2});
    EXPECT_TRUE(made);
    EXPECT_NEAR(gainAt(filter, 2000), 0, 0.1);
    const double top = decibelsOf(0.3 / 1.7);    // level at half the sample rate, relative to 0 Hz
    EXPECT_NEAR(gainAt(filter, 23900) + top, gainAt(filter, 0), 4);
}

TEST(Equalisation, silenceGivesNoFilterOrASilentOne)
{
    EXPECT_FALSE(fitted(Samples(1000), impulse(), {.rate = rate, .bandFraction = 0.005}).made);
    EXPECT_FALSE(fitted(impulse(), impulse(), {.rate = rate, .bandFraction = 2}).made);
    const auto [made, filter] = fitted(impulse(), Samples(1000), {.rate = rate, .bandFraction = 0.005});
    EXPECT_TRUE(made);
    EXPECT_EQ(furthest(filter, Samples(size)), 0);    // fails for NaN, too
}
