#include "HostedEffect.h"
#include "ReferenceSound.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Sound = std::vector<Samples>;

struct Call {
    const char* name;
    int number;
    float value;
};

// A host that calls the effect in any order.
class WanderingHost {
public:
    WanderingHost() { open(""); }

    void perform(const Call& call)
    {
        const auto is = [&](const char* name) { return std::string_view(call.name) == name; };
        if (is("on")) {
            host->switchOn(on = true);
        } else if (is("off")) {
            host->switchOn(on = false);
        } else if (is("rate")) {
            host->setRate(rate = std::array{44100, 48000, 96000}[call.number % 3]);
        } else if (is("block size")) {
            host->setBlockSize(blockSize = 64 << call.number % 6);
        } else if (is("parameter")) {
            host->effect().setParameter(&host->effect(), call.number % 10, call.value);
        } else if (is("program")) {
            host->call(EffectCall::setProgram, 0, 1 + call.number % programs);
        } else if (is("MIDI program")) {
            host->send({0xc0, static_cast<uint8_t>(call.number % programs)});
        } else if (is("save")) {
            saved = host->state();
        } else if (is("undo")) {
            if (!saved.empty())
                host->restore(saved);
        } else if (is("reopen")) {
            open(host->state());
        } else if (on) {
            host->processLevel = is("render") ? 4 : 2;
            for (int left = call.number % 40; left > 0; --left) {
                Sound sound(2, noise(left, 1 + left * 37 % blockSize));
                host->play(sound);
            }
        }
    }

    // Switches the effect off and on first, so that earlier sound has no influence.
    Sound play()
    {
        host->switchOn(false);
        host->switchOn(on = true);
        return play(*host);
    }
    Sound playAnew()
    {
        HostedEffect other(bundle, rate, blockSize);
        other.restore(host->state());
        other.switchOn(true);
        return play(other);
    }

private:
    static constexpr int programs = 6;

    void open(const std::string& session)
    {
        host = std::make_unique<HostedEffect>(bundle, rate, blockSize);
        if (!session.empty())
            host->restore(session);
        on = false;
    }
    Sound play(HostedEffect& effect) const
    {
        effect.processLevel = 4;
        Sound sound{reverb(1, rate / 4), noise(2, rate / 4)};
        effect.play(sound);
        return sound;
    }

    const PluginBundle bundle{BUNDLE};
    std::unique_ptr<HostedEffect> host;
    int rate = 48000, blockSize = 512;
    bool on = false;
    std::string saved;
};

Call randomCall(std::mt19937& random)
{
    constexpr const char* names[] = {"on",        "off",     "rate",         "block size", "parameter",
                                     "parameter", "program", "MIDI program", "save",       "undo",
                                     "reopen",    "play",    "render"};
    const auto number = [&] { return static_cast<int>(random() % 1000); };
    const char* const name = names[number() % std::size(names)];
    return {name, number(), static_cast<float>(number()) / 1000};
}

std::string textOf(const std::vector<Call>& calls)
{
    std::string text;
    for (const auto& [name, number, value] : calls)
        text += std::string(name) + " " + std::to_string(number) + " " + std::to_string(value) + "\n";
    return text;
}

}

// To try other calls, run this test with --gtest_shuffle --gtest_random_seed=7.
TEST(PluginThreads, afterRandomHostCallsTheSoundMatchesTheSavedState)
{
    std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
    WanderingHost host;
    std::vector<Call> calls;
    for (int round = 0; round < 10; ++round) {
        for (int i = 0; i < 12; ++i)
            host.perform(calls.emplace_back(randomCall(random)));
        const Sound heard = host.play(), expected = host.playAnew();
        for (const int channel : {0, 1})
            ASSERT_LT(furthest(heard[channel], expected[channel]), 1e-5) << textOf(calls);
    }
}
