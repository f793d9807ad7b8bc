/*
 * Runs sounds through instances and compares the results with a direct calculation of the model,
 * with a known sine or with another instance. Many tests use a model that passes sound on
 * unchanged, so that what differs comes from delay and rate conversion. Sines are judged by
 * `Tone`, which looks only at the second half of a sound, when the start has died away. Settings
 * and models that are refused show themselves by a latency of -1.
 */
#include "Instance.h"
#include "ReferenceSound.h"
#include "TestModel.h"

#include <algorithm>
#include <future>
#include <gmock/gmock.h>
#include <numbers>
#include <span>

using namespace testing;

namespace {

// Each weight is 1 and the activation is linear, so the output equals the input. The entry named
// "other", which has no data, must not get the model refused.
const std::string identity = R"({"input_channels": 1, "output_channels": 1, "residual_channels": 1,
    "filter_width": 1, "activation": "linear", "dilations": [1], "variables": [
    {"layer_idx": -1, "name": "W_conv", "data": [1]}, {"layer_idx": 0, "name": "W_conv", "data": [1]},
    {"layer_idx": 9, "name": "W", "data": [1]}, {"layer_idx": 0, "name": "other", "data": []}]})";

std::vector<double> sine(double frequency, double rate, int frames)
{
    std::vector<double> sound(frames);
    for (int frame = 0; frame < frames; ++frame)
        sound[frame] = 0.5 * std::sin(2 * std::numbers::pi * frequency / rate * frame);
    return sound;
}

// Measures the amplitude and delay of a sine in the second half of a sound, and the level of everything else.
struct Tone {
    Tone(const std::vector<double>& sound, double frequency, double rate)
    {
        const int frames = sound.size(), start = frames / 2;
        const double step = 2 * std::numbers::pi * frequency / rate;
        double inPhase = 0, quadrature = 0, weight = 0;
        // Keeps other frequencies out of the sums.
        const auto window = [&](int frame) {
            // The window falls to zero at both ends of the measured half and is 1 on average.
            return 1 - std::cos(2 * std::numbers::pi * (frame - start + 0.5) / (frames - start));
        };
        for (int frame = start; frame < frames; ++frame) {
            inPhase += sound[frame] * window(frame) * std::sin(step * frame);
            quadrature += sound[frame] * window(frame) * std::cos(step * frame);
            // A sine multiplied by itself averages one half, so half the window is the weight that
            // turns the sum into the amplitude.
            weight += window(frame) / 2;
        }
        amplitude = std::hypot(inPhase, quadrature) / weight;
        // A sine that is late by a phase p is cos(p) * sin - sin(p) * cos, so the second sum
        // carries the sine of p with a negative sign. The delay in frames is known only within
        // half a period either way, since a shift by whole periods looks the same.
        const double phase = std::atan2(-quadrature, inPhase);
        delay = phase / step;
        period = rate / frequency;
        // The measured sine is subtracted, and the largest deviation left over covers noise,
        // distortion and foreign frequencies.
        for (int frame = start; frame < frames; ++frame)
            rest = std::max(rest, std::abs(sound[frame] - amplitude * std::sin(step * frame - phase)));
    }
    double amplitude, delay, period, rest = 0;
};

}

TEST(DuvraInstance, matchesADirectCalculationOfItsModel)
{
    const std::vector<double> sound = noise(7, 3000);
    for (const char* activation : {"tanh", "sigmoid", "relu", "softsign", "linear", "gated", "softgated"}) {
        const TestModel model(3, 3, activation, {1, 2, 150, 7});
        std::vector<double> expected = model.run(sound);
        // The instance answers two frames late, so the expected sound is moved by two zeros and
        // cut to its old length.
        expected.insert(expected.begin(), 2, 0.0);
        expected.resize(sound.size());
        // Blocks may be smaller or larger than the 500 frames set below, and the result must not
        // depend on how the sound is divided. A new instance for each size starts without the
        // history of the last.
        for (int blockFrames : {1, 37, 512, 3000}) {
            Instance instance(model.json(), {.blockSize = 500});
            EXPECT_EQ(instance.latency(), 2);
            EXPECT_THAT(instance.run(sound, blockFrames), Pointwise(DoubleNear(1e-4), expected))
                << activation << " in blocks of " << blockFrames;
        }
    }
}

TEST(DuvraInstance, tellsItsLatency)
{
    struct Case {
        Instance::Settings settings;
        int latency;
    };
    // The impossible settings include counts of zero and below, two billion channels of two
    // billion frames, whose product no int can hold, and a rate that isn't a number. They must
    // give -1 rather than fail while memory is reserved.
    for (const auto& [settings, latency] : {
             Case{{.hostRate = 44100}, 148},
             {{.hostRate = 44100, .modelRate = 44100}, 2},
             {{.hostRate = 96000}, 3},
             {{.kind = 0, .hostRate = 44100}, 151},
             {{.kind = 0, .shared = true, .channels = 2, .hostRate = 44100}, 151},
             {{.blockSize = 147, .hostRate = 44100}, -1},
             {{.channels = 0}, -1},
             {{.blockSize = 0}, -1},
             {{.blockSize = -512}, -1},
             {{.channels = 2'000'000'000, .blockSize = 2'000'000'000}, -1},
             {{.hostRate = 0}, -1},
             {{.modelRate = 1e300}, -1},
             {{.modelRate = std::nan("")}, -1},
         })
        EXPECT_EQ(Instance(identity, settings).latency(), latency)
            << settings.kind << " " << settings.channels << " " << settings.blockSize << " "
            << settings.hostRate;
}

TEST(DuvraInstance, returnsASineLateByItsLatency)
{
    Instance instance(identity, {.kind = 0, .hostRate = 44100});
    const Tone tone(instance.run(sine(1000, 44100, 44100), 256), 1000, 44100);
    EXPECT_NEAR(tone.amplitude, 0.5, 0.001);
    // At 1000 Hz a period has 44.1 frames, so a delay of 151.1 is measured as 151.1 - 3 * 44.1 =
    // 18.8. The remainder drops whole periods from the difference.
    EXPECT_NEAR(std::remainder(tone.delay - 151.1, tone.period), 0, 0.1);
}

TEST(DuvraInstance, soxrResamplerIsFlatAndFreeOfAliases)
{
    struct Case {
        double hostRate, modelRate;
        int kind;
        double highest;
    };
    // The highest frequency lies just below half the lower rate, such as 21,500 of 22,050 Hz. Kind
    // 1 is only tested up to 15,400 Hz.
    for (const auto& [hostRate, modelRate, kind, highest] : {Case{44100, 48000, 2, 21500},
                                                             {48000, 44100, 2, 21500},
                                                             {48000, 96000, 2, 23500},
                                                             {44100, 48000, 1, 15400}})
        for (double frequency : {50.0, 997.0, 10007.0, highest}) {
            Instance instance(identity, {.kind = kind, .hostRate = hostRate, .modelRate = modelRate});
            const Tone tone(instance.run(sine(frequency, hostRate, 40000), 480), frequency, hostRate);
            EXPECT_NEAR(20 * std::log10(tone.amplitude / 0.5), 0, 0.1) << hostRate << " " << frequency;
            EXPECT_LT(20 * std::log10(tone.rest / 0.5), -100) << hostRate << " " << frequency;
        }

    // Frequencies that the model's rate can't hold must not appear as other frequencies.
    Instance instance(identity, {.kind = 2, .hostRate = 96000});
    const std::vector<double> rest = instance.run(sine(25000, 96000, 40000), 480);
    // The model runs at the default of 48,000 Hz, so 25,000 Hz would fold down to 23,000. The
    // first half is skipped because the sudden start of the sine contains other frequencies. The
    // limit lies 100 dB below the amplitude of 0.5.
    EXPECT_LT(std::ranges::max(std::span(rest).subspan(20000)), 0.5e-5);
}

TEST(DuvraInstance, aSharedProcessorPlaysTheFirstChannelOnAllChannels)
{
    const std::vector<double> left = noise(7, 1000), right = sine(100, 48000, 1000);
    Instance alone(identity, {.channels = 2});
    Instance shared(identity, {.shared = true, .channels = 2});
    const auto each = alone.run({left, right}, 100);
    // The two channels must differ when processed separately, or the next check couldn't tell
    // which one was played.
    EXPECT_NE(each[0], each[1]);
    EXPECT_THAT(shared.run({left, right}, 100), ElementsAre(each[0], each[0]));
}

TEST(DuvraInstance, runsIndependentlyInSeveralThreads)
{
    const std::string model = TestModel(2, 2, "gated", {1, 2}).json();
    const std::vector<double> sound = noise(7, 2000);
    // Each call creates its own instance, so threads share only the model text and the input,
    // which they just read.
    const auto run = [&] { return Instance(model, {.kind = 1, .hostRate = 44100}).run(sound, 200); };
    std::vector<std::future<std::vector<double>>> results;
    for (int thread = 0; thread < 4; ++thread)
        results.push_back(std::async(std::launch::async, run));
    const std::vector<double> alone = run();
    for (auto& result : results)
        EXPECT_EQ(result.get(), alone);
}

TEST(DuvraInstance, recoversFromInfiniteOrInvalidInput)
{
    Instance instance(identity, {.kind = 0, .hostRate = 44100});
    // A filter that keeps such values in its history would spoil the sound that follows. The same
    // instance must therefore play a sine at the right level afterwards.
    instance.run({std::nan(""), INFINITY, 1e300}, 3);
    EXPECT_NEAR(Tone(instance.run(sine(1000, 44100, 44100), 256), 1000, 44100).amplitude, 0.5, 0.001);
}

TEST(DuvraInstance, refusesInvalidOrInconsistentModels)
{
    // Replaces the first occurrence, so changing "[1]" alters the dilations and not the weights.
    // The text sought must occur in the model, as `replace` throws otherwise.
    const auto changed = [](const std::string& from, const std::string& to) {
        std::string text = identity;
        return text.replace(text.find(from), from.size(), to);
    };
    struct Case {
        std::string model;
        bool valid;
    };
    // Missing entries are no error, so even an empty object is accepted. A width of 1.9 counts as
    // 1, because 2 would need two weights. The huge numbers must be refused before memory is
    // reserved for them, and ten million brackets must not exhaust the stack of the parser.
    for (const auto& [model, valid] : {
             Case{identity, true},
             {"{}", true},
             {"[1, 2]", true},
             {changed("\"filter_width\": 1", "\"filter_width\": 1.9"), true},
             {changed("[1]", "[1.9]"), true},
             {R"({"activation": "Tanh", "name": "\u00fc[[[", "else": [[[]]]})", true},
             {"", false},
             {"null", false},
             {"no model", false},
             {identity.substr(0, identity.size() - 2), false},
             {changed("\"filter_width\": 1", "\"filter_width\": 0"), false},
             {changed("\"filter_width\": 1", "\"filter_width\": 2"), false},    // width 2 needs two weights
             {changed("\"filter_width\": 1", "\"filter_width\": 2000000000"), false},
             {changed("\"dilations\": [1]", "\"dilations\": [0]"), false},
             {changed("\"dilations\": [1]", "\"dilations\": [1e300]"), false},
             {changed("\"input_channels\": 1", "\"input_channels\": 2"), false},
             {changed("\"output_channels\": 1", "\"output_channels\": 2"), false},
             {changed("\"residual_channels\": 1", "\"residual_channels\": -1"), false},
             {changed("\"residual_channels\": 1", "\"residual_channels\": 100000"), false},
             {R"({"input_channels": 2000000000, "output_channels": 2000000000})", false},
             {R"({"filter_width": 2000000000, "dilations": [2000000000], "activation": "relu"})", false},
             {changed("\"data\": [1]", "\"data\": 1"), false},
             {std::string(40'000'000, '0'), false},
             {std::string(40'000'000, '\0'), false},
             {std::string(10'000'000, '['), false},
         }) {
        Instance instance(model, {});
        EXPECT_EQ(instance.latency(), valid ? 2 : -1) << model.substr(0, 400);
        // A refused model gives silence: the ones that go in must be overwritten with zeros, not
        // passed through.
        if (!valid) {
            EXPECT_THAT(instance.run(std::vector(1000, 1.0), 512), Each(0.0)) << model.substr(0, 400);
        }
    }
}

TEST(DuvraInstance, isNotCreatedForAnUnknownActivation)
{
    // Here the handle itself stays null, and the latency call must cope with that: it has to
    // return -1 and also write it, or `latency` would give -1000.
    Instance instance(TestModel(1, 1, "Tanh", {1}).json(), {});
    EXPECT_EQ(instance.handle, nullptr);
    EXPECT_EQ(instance.latency(), -1);
    EXPECT_EQ(dvrabridge_test(), 420);
}
