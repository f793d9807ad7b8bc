#include "Renderer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

// What is heard of the programs that come with the engine.
namespace {

constexpr int rate = 44100;
using Samples = std::vector<double>;

Sound click(double seconds = 0.1)
{
    Samples samples(static_cast<size_t>(seconds * rate));
    samples[0] = 0.5;
    return {.rate = rate, .channels = 1, .left = samples};
}

Sound sine(double hertz, double level)
{
    Samples samples(rate);
    for (int i = 0; i < rate; ++i)
        samples[i] = level * std::sin(2 * CoreButl::dCpi * hertz * i / rate);
    return {.rate = rate, .channels = 1, .left = samples};
}

double decibels(double gain)
{
    return 20 * std::log10(std::max(gain, 1e-12));
}

double level(const Samples& samples, double from, double to)    // of a part, in decibels; times in seconds
{
    const auto begin = samples.begin() + static_cast<long>(from * rate);
    const auto end = samples.begin() + std::min(static_cast<long>(to * rate), std::ssize(samples));
    return decibels(std::sqrt(std::inner_product(begin, end, begin, 0.0)));
}

double partial(const Samples& samples, double hertz)    // of half a second, in decibels
{
    double real = 0, imaginary = 0;
    for (int i = rate / 4; i < 3 * rate / 4; ++i) {
        real += samples[i] * std::cos(2 * CoreButl::dCpi * hertz * i / rate);
        imaginary += samples[i] * std::sin(2 * CoreButl::dCpi * hertz * i / rate);
    }
    return decibels(std::hypot(real, imaginary) * 4 / rate);
}

class ShippedPrograms : public testing::Test {
protected:
    Sound play(const char* program, const Sound& input)
    {
        renderer.choose(program);
        return renderer.play(input);
    }
    Renderer renderer{RESOURCES, rate};
};

}

TEST_F(ShippedPrograms, allAddNothingToSilence)
{
    const std::vector<CoreAnsx> programs = renderer.programs();
    ASSERT_GE(programs.size(), 5);
    EXPECT_EQ(renderer.latency(), 732);
    for (const CoreAnsx& program : programs) {
        const Sound output = play(program.c_str(), {.rate = rate, .channels = 1, .left = Samples(rate)});
        for (const Samples* channel : {&output.left, &output.right})
            EXPECT_EQ(std::ranges::count(*channel, 0.0), std::ssize(*channel)) << program.c_str();
    }
}

TEST_F(ShippedPrograms, reverbsDieAwayOnBothSides)
{
    struct Case {
        const char* program;
        double seconds;    // in which it falls by 60 dB
    };
    for (const Case& c : {Case{"Room", 0.5}, {"Plate", 2.6}}) {
        const Sound output = play(c.program, click());
        EXPECT_NEAR(output.left[0], 0.3, 0.3) << c.program;
        for (const Samples* channel : {&output.left, &output.right}) {
            const double third = c.seconds / 3;    // 20 dB
            EXPECT_NEAR(level(*channel, 0.05, 0.1) - level(*channel, 0.05 + third, 0.1 + third), 20, 6)
                << c.program;
        }
    }
}

TEST_F(ShippedPrograms, theTubeDistortsLoudSoundsMore)
{
    struct Case {
        double level;
        double second, third;    // harmonics, in decibels below the first
    };
    for (const Case& c : {Case{0.06, 39, 69}, {0.25, 28, 45}, {1, 22, 25}}) {
        const Samples output = play("Tube", sine(440, c.level)).left;
        const double first = partial(output, 440);
        EXPECT_NEAR(first - partial(output, 880), c.second, 2) << c.level;
        EXPECT_NEAR(first - partial(output, 1320), c.third, 2) << c.level;
    }
}

// Followers have to be there before the sound: what suits the silence of before is far too loud for it.
TEST_F(ShippedPrograms, loudBeginningsDontBurst)
{
    for (const char* program : {"Tube", "Leveler"})
        for (const double hertz : {50, 440, 1000, 3000, 8000}) {
            Sound input = sine(hertz, 3.6);    // as with the input turned up by 12 dB
            input.left.insert(input.left.begin(), rate / 4, 0.0);
            const Samples output = play(program, input).left;
            const auto peak = [&](double from, double to) {
                const auto begin = output.begin() + rate / 4;
                const auto [least, most] = std::minmax_element(begin + static_cast<long>(from * rate),
                                                               begin + static_cast<long>(to * rate));
                return decibels(std::max(-*least, *most));
            };
            EXPECT_LT(peak(0, 0.02) - peak(0.1, 0.2), 3) << program << " " << hertz;
        }
}

TEST_F(ShippedPrograms, theLevelerPressesHarderTheLouderItGets)
{
    double gain = 6.5, slope = 0.1;
    for (const double input : {-30, -20, -10, 0}) {
        const double next = partial(play("Leveler", sine(440, std::pow(10, input / 20))).left, 440) - input;
        EXPECT_LT(next, gain - slope) << input;
        slope = gain - next;
        gain = next;
    }
    EXPECT_LT(slope, 10);    // a louder sound never comes out quieter
}

TEST_F(ShippedPrograms, theEchoRepeats)
{
    const Samples output = play("Echo", click()).left;
    EXPECT_LT(level(output, 0, 0.37), -80);
    double last = level(output, 0.37, 0.39);
    EXPECT_GT(last, -30);
    for (const double time : {0.75, 1.125}) {
        const double next = level(output, time - 0.01, time + 0.02);
        EXPECT_NEAR(last - next, 9, 3) << time;
        last = next;
    }
}
