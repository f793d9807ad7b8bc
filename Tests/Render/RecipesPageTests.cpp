#include "CoreButl.h"
#include "Files.h"
#include "RecentErrors.h"
#include "ReferenceSound.h"
#include "Renderer.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

#include <complex>
#include <filesystem>
#include <functional>
#include <map>
#include <regex>

// Plays the programs of the page Recipes.md as they are printed there, and measures what the page says.

namespace {

std::string found(const std::string& text, const std::string& pattern)
{
    std::smatch match;
    return std::regex_search(text, match, std::regex(pattern)) ? match[1].str() : "nothing for " + pattern;
}

struct RecipesPage : testing::TestWithParam<int> {
    using Sides = std::array<Samples, 2>;
    using Knobs = std::vector<double>;    // positions of the knobs, 0 to 1

    RecipesPage()
    {
        for (const char* folder : {"Programs", "Vectors"})
            std::filesystem::create_directories(home / (std::string("Vorlan3/") + folder));
        setenv("HOME", home.path.c_str(), 1);

        const std::string page = readFile(PAGES "Recipes.md").value(), begin = "```xml\n", end = "```";
        for (size_t at = 0; (at = page.find(begin, at)) != page.npos; at = page.find(end, at) + end.size()) {
            at += begin.size();
            const std::string text = page.substr(at, page.find(end, at) - at);
            const std::string name = found(text, "<NAME>(.*)</NAME>");
            replaceFile(home / ("Vorlan3/Programs/" + name + ".xml"), text);
            recipes[name] = text;
        }
    }

    // Returns what the panel shows beside a knob.
    double shown(const std::string& name, int knob, double position) const
    {
        const std::string row = found(recipes.at(name), "<PRM" + std::to_string(knob) + ">([^]*?)</PRM");
        const double low = CoreAnsx(found(row, "<MINVALUE>(.*?)<")).ToDouble(),
                     high = CoreAnsx(found(row, "<MAXVALUE>(.*?)<")).ToDouble();
        return low + position * (high - low);
    }

    // Sets the knobs, and plays a sound after half a second of silence. Returns what comes out for the sound,
    // without the latency.
    Sides play(const std::string& name, const Knobs& knobs, const Samples& input, const Samples& side = {})
    {
        Renderer renderer(RESOURCES, rate);
        CorePrcs& engine = renderer.engine();
        engine.setbb(Property::hasSideChain, !side.empty());
        renderer.choose(name);
        for (short knob = 0; knob < std::ssize(knobs); ++knob)
            engine.setiv(knob, knobs[knob], true);

        const long silence = rate / 2, begin = silence + renderer.latency(), block = 100;
        const auto from = [&](const Samples& sound) {
            Samples all(begin + std::ssize(input) + block);
            std::ranges::copy(sound, all.begin() + silence);
            return all;
        };
        const Samples in = from(input), key = from(side);
        Sides out{Samples(in.size()), Samples(in.size())};
        for (long at = 0; at + block <= std::ssize(in); at += block) {
            if (meanwhile)
                meanwhile(engine, at / block);
            engine.prcss({.inputs = {.rows = {&in[at], &in[at], &key[at], &key[at]},
                                     .channels = side.empty() ? 1 : 4,
                                     .doubles = true},
                          .outputs = {.rows = {&out[0][at], &out[1][at]}, .doubles = true},
                          .frames = block,
                          .tempo = tempo});
        }
        EXPECT_EQ(recentErrors(), std::vector<CoreAnsx>()) << name;
        for (Samples& channel : out)
            channel = Samples(channel.begin() + begin, channel.begin() + begin + std::ssize(input));
        return out;
    }

    Samples constant(double decibels, double seconds) const
    {
        return Samples(frames(seconds), level(decibels));
    }
    Samples tone(double hertz, double amplitude, double seconds) const
    {
        Samples samples(frames(seconds));
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = amplitude * std::sin(2 * CoreButl::dCpi * hertz * static_cast<double>(i) / rate);
        return samples;
    }
    // Returns the amplitude of a tone with a whole number of periods in `samples`.
    double amplitudeOf(double hertz, const Samples& samples) const
    {
        std::complex<double> sum;
        for (size_t i = 0; i < samples.size(); ++i)
            sum += samples[i] * std::polar(2.0, -2 * CoreButl::dCpi * hertz * static_cast<double>(i) / rate);
        return std::abs(sum) / static_cast<double>(samples.size());
    }
    long frames(double seconds) const { return std::lround(seconds * rate); }
    static double level(double decibels) { return std::pow(10, decibels / 20); }
    static double decibels(double level) { return 20 * std::log10(level); }

    // Returns how often values rise above their middle.
    static long swells(const Samples& values)
    {
        const auto [low, high] = std::ranges::minmax(values);
        long count = 0;
        for (size_t i = 1; i < values.size(); ++i)
            count += values[i - 1] <= (low + high) / 2 && values[i] > (low + high) / 2;
        return count;
    }

    const int rate = GetParam();
    double tempo = 0;                                        // beats a minute that the host tells; 0: none
    std::function<void(CorePrcs&, long block)> meanwhile;    // called before each block, if set
    TemporaryFolder home;
    std::map<std::string, std::string> recipes;
};

INSTANTIATE_TEST_SUITE_P(Rates, RecipesPage, testing::Values(44100, 96000),
                         testing::PrintToStringParamName());

}

TEST_P(RecipesPage, theTremoloHasItsSpeedAndDepth)
{
    for (const auto& [speed, depth] : {std::pair(0.0, 1.0), {1.0, 1.0}, {1.0, 0.3}}) {
        const Samples gains = play("My tremolo", {speed, depth}, constant(0, 2))[0];
        EXPECT_NEAR(swells(gains) / 2.0, shown("My tremolo", 1, speed), 0.5);
        EXPECT_NEAR(std::ranges::max(gains), 1, 0.01);
        EXPECT_NEAR(std::ranges::min(gains), 1 - shown("My tremolo", 2, depth) / 100, 0.01);
    }
}

TEST_P(RecipesPage, theTremoloInTimeFollowsTheTempo)
{
    constexpr double seconds = 3;
    for (const double beats : {90, 150})
        for (const auto& [position, inABar] : {std::pair(0.5, 4), {1.0, 32}}) {
            tempo = beats;
            const Samples gains = play("My tremolo in time", {position, 1}, constant(0, seconds))[0];
            EXPECT_NEAR(static_cast<double>(swells(gains)), seconds * beats / 60 * inABar / 4, 1);
        }
}

TEST_P(RecipesPage, theAutoPanTurnsDownOneSideAtATime)
{
    for (const double width : {0.0, 0.5, 1.0}) {
        const auto [left, right] = play("My auto-pan", {1, width}, constant(0, 2));
        for (const Samples& side : {left, right}) {
            EXPECT_NEAR(decibels(std::ranges::min(side)), -shown("My auto-pan", 2, width), 0.3);
            EXPECT_NEAR(swells(side) / 2.0, width > 0 ? shown("My auto-pan", 1, 1) : 0, 0.5);
        }
        double louder = 1;
        for (size_t i = 0; i < left.size(); ++i)
            louder = std::min(louder, std::max(left[i], right[i]));
        EXPECT_GT(decibels(louder), -1.5);
    }
}

TEST_P(RecipesPage, theChorusAddsACopyWithAVaryingDelay)
{
    constexpr double apart = 0.05, seconds = 2;
    Samples clicks(frames(seconds));
    for (double at = 0; at < seconds; at += apart)
        clicks[frames(at)] = 0.5;
    for (const double depth : {0.0, 1.0}) {
        const auto [left, right] = play("My chorus", {1, depth}, clicks);
        Samples delays;
        for (double at = 0; at + apart < seconds; at += apart) {
            EXPECT_NEAR(decibels(left[frames(at)] / 0.5), -3, 0.1);
            double sums[2] = {}, when = 0;
            for (long i = frames(at + 0.006); i < frames(at + 0.013); ++i) {
                sums[0] += left[i];
                sums[1] += right[i];
                when += right[i] * (static_cast<double>(i) / rate - at);
            }
            EXPECT_NEAR(sums[0] / sums[1], 0.5, 0.01);
            delays.push_back(1000 * when / sums[1]);
        }
        EXPECT_NEAR(std::ranges::min(delays), 7, 0.3);
        EXPECT_NEAR(std::ranges::max(delays), 7 + shown("My chorus", 2, depth), 0.3);
        EXPECT_NEAR(swells(delays) / seconds, depth > 0 ? shown("My chorus", 1, 1) : 0, 0.5);
    }
}

TEST_P(RecipesPage, echoAndReverbAreSofterWhileTheInputSounds)
{
    Samples input = tone(1000, 0.3, 1);
    input.resize(frames(2));
    for (const char* name : {"My ducked echo", "My ducked reverb"}) {
        const auto behindTheDrySound = [&](double position) {
            Samples wet = play(name, {position}, input)[0];
            for (size_t i = 0; i < wet.size(); ++i)
                wet[i] -= input[i];
            return wet;
        };
        const Samples open = behindTheDrySound(1);
        for (const double position : {0.25, 0.5}) {
            const Samples ducked = behindTheDrySound(position);
            for (const auto& [from, expected] :
                 {std::pair(0.6, shown(name, 1, position) / 100), {1.6, 1.0}}) {
                const auto loudness = [&](const Samples& wet) {
                    return amplitudeOf(1000, Samples(&wet[frames(from)], &wet[frames(from + 0.1)]));
                };
                EXPECT_GT(loudness(open), 0.001);
                EXPECT_NEAR(loudness(ducked) / loudness(open), expected, 0.01) << name << from;
            }
        }
    }
}

TEST_P(RecipesPage, theGateOpensAtItsThreshold)
{
    for (const double position : {0.0, 0.5, 0.9}) {
        const double threshold = shown("My gate", 1, position);
        for (const auto& [above, gain] : {std::pair(0.5, 0.0), {-0.5, -40.0}}) {
            const Samples sound = constant(threshold + above, 0.3),
                          heard = play("My gate", {position}, sound)[0];
            for (const size_t at : {size_t{0}, sound.size() - 1})
                EXPECT_NEAR(decibels(heard[at] / sound[at]), gain, 0.4) << threshold << at;
        }
    }
}

TEST_P(RecipesPage, theCompressorFollowsTheSideChainOrItself)
{
    for (const double position : {0.2, 0.5}) {
        const double threshold = shown("My ducker", 1, position);
        for (const auto& [above, gain] : {std::pair(20.0, -15.0), {-1.0, 0.0}}) {
            const Samples loud = constant(threshold + above, 0.5), quiet = constant(-70, 0.5);
            const auto gainOf = [&](const Samples& sound, const Samples& side) {
                return decibels(play("My ducker", {position}, sound, side)[0].back() / sound.back());
            };
            EXPECT_NEAR(gainOf(quiet, loud), gain, 0.1);
            EXPECT_NEAR(gainOf(loud, quiet), 0, 0.1);
            EXPECT_NEAR(gainOf(loud, {}), gain, 0.1);
        }
    }
}

TEST_P(RecipesPage, theLimiterKeepsPeaksBelowItsKnob)
{
    for (const double position : {0.0, 0.5, 1.0}) {
        const double ceiling = shown("My limiter", 1, position);
        for (const double above : {0.1, 6.0, 20.0}) {
            const Samples heard = play("My limiter", {position}, tone(1000, level(ceiling + above), 0.3))[0];
            const auto [low, high] = std::ranges::minmax(heard);
            EXPECT_LE(std::max(-low, high), level(ceiling));
            EXPECT_NEAR(decibels(high), ceiling, 0.01);
        }
        const Samples quiet = tone(1000, level(ceiling - 0.1), 0.3),
                      heard = play("My limiter", {position}, quiet)[0];
        for (size_t i = 0; i < quiet.size(); ++i)
            ASSERT_NEAR(heard[i], quiet[i], 1e-6);
    }
}

TEST_P(RecipesPage, theDriveAddsEachHarmonicByItself)
{
    const Samples input = tone(1000, 1, 0.3);
    for (const auto& [second, third] : {std::pair(0.0, 0.0), {1.0, 0.0}, {0.0, 1.0}, {0.5, 0.5}}) {
        const Samples heard = play("My drive", {second, third}, input)[0];
        const Samples steady(&heard[frames(0.1)], &heard[frames(0.2)]);
        EXPECT_NEAR(100 * amplitudeOf(2000, steady), shown("My drive", 1, second), 1);
        EXPECT_NEAR(100 * amplitudeOf(3000, steady), shown("My drive", 2, third), 1);
        EXPECT_LT(amplitudeOf(0, steady), 0.01);
    }
}

TEST_P(RecipesPage, theGainMatchesItsKnob)
{
    for (const double position : {0.0, 0.25, 0.5, 1.0})
        EXPECT_NEAR(decibels(play("My gain", {position}, constant(-30, 0.1))[0].back()) + 30,
                    shown("My gain", 1, position), 0.1);
}

// A click would bend the output far more than a low tone does.
TEST_P(RecipesPage, knobsThatJumpDontClick)
{
    constexpr double amplitude = 0.3;
    constexpr long blocksAtOnePlace = 80;
    for (const auto& [name, text] : recipes)
        for (short knob = 0; text.find("<PRM" + std::to_string(knob + 1)) != text.npos; ++knob) {
            meanwhile = [knob](CorePrcs& engine, long block) {
                if (block % blocksAtOnePlace == 0)
                    engine.setiv(knob, block % (2 * blocksAtOnePlace) == 0 ? 0.2 : 0.8, true);
            };
            double sharpest = 0;
            for (const Samples& side : play(name, {}, tone(100, amplitude, 1.5)))
                for (long i = frames(0.5); i + 1 < std::ssize(side); ++i)
                    sharpest = std::max(sharpest, std::abs(side[i + 1] - 2 * side[i] + side[i - 1]));
            EXPECT_LT(sharpest, amplitude / 100) << name << knob;
        }
}
