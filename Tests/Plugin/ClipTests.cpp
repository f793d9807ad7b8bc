#include "BuiltCommand.h"
#include "HostedEffect.h"
#include "ReferenceSound.h"
#include "Sound.h"

#include <gtest/gtest.h>

// Some hosts apply an effect to a clip like this: they switch the effect on at 44.1 kHz, set the clip's rate
// while it is on, read the delay, and render at once. Before that, they have read all parameters and written
// them back.
TEST(PluginThreads, aHostRendersAClipLikeTheRenderCommand)
{
    const PluginBundle bundle{BUNDLE};
    const TemporaryFolder folder;
    for (const int rate : {44100, 48000, 96000}) {
        Sound clip{.rate = rate, .left = reverb(1, rate), .right = reverb(2, rate)};
        for (auto* channel : {&clip.left, &clip.right})
            for (double& sample : *channel)
                sample = static_cast<float>(sample / 4);
        clip.write(folder / "Clip.wav");
        const BuiltCommand command(folder, "Render \"$built/Vorlan3.vst\" Clip.wav Room Room.wav");
        ASSERT_EQ(command.status, 0) << command.text;
        const Sound expected = Sound::read(folder / "Room.wav");

        HostedEffect host(bundle, 44100, 512);
        AEffect& effect = host.effect();
        host.call(EffectCall::setProgram, 0, host.programCalled("Room"));
        for (int i = 0; i < effect.parameters; ++i)
            effect.setParameter(&effect, i, effect.getParameter(&effect, i));
        host.switchOn(true);
        host.setRate(rate);
        const int delay = host.delay();

        std::vector<std::vector<float>> sound;
        for (const auto* channel : {&clip.left, &clip.right}) {
            sound.emplace_back(channel->begin(), channel->end());
            sound.back().resize(rate + delay);
        }
        host.play(sound);
        for (const int channel : {0, 1}) {
            // The tolerance is the last bit of a single-precision sample.
            const std::vector<double>& right = channel == 0 ? expected.left : expected.right;
            const Samples played(sound[channel].begin() + delay, sound[channel].end());
            EXPECT_LT(furthest(played, Samples(right.begin(), right.begin() + rate)), 1e-7) << rate;
        }
    }
}

// A section can convolve its response with another one, which a second section has put into a sync slot.
// Where the result begins depends on the engine that has the slots.
TEST(Plugin, aProgramWithSyncSlotsSoundsTheSameAsWithoutThePlugin)
{
    const TemporaryFolder folder;
    for (const char* name : {"Vorlan3/Programs", "Vorlan3/Vectors"})
        std::filesystem::create_directories(folder / name);
    Sound{.channels = 1, .left = reverb(1, 3000)}.write(folder / "Vorlan3/Vectors/Plate.wav");
    const auto section = [](const std::string& name, const std::string& keys, const std::string& common) {
        return "<" + name + ">" + keys + "<ELEMENT><VECTOR><COMMON>" + common +
               "</COMMON><ELEMENT><FILENAME>Plate.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></" + name + ">";
    };
    replaceFile(folder / "Vorlan3/Programs/Both.xml",
                "<PROGRAM>" +
                    section("H1", "<SYNCBEGIN>1</SYNCBEGIN><SYNCEND>1</SYNCEND>",
                            "<OT2><LENGTH>1000000</LENGTH></OT2>") +
                    section("H2", "", "<OT2><LENGTH>1000000</LENGTH></OT2><SYNC>1</SYNC>") + "</PROGRAM>");
    Sound click{.channels = 1, .left = Samples(44100)};
    click.left[22050] = 0.1;
    click.write(folder / "Click.wav");

    Samples heard[2];
    for (const bool isPlugin : {false, true}) {
        const BuiltCommand command(folder, std::string("HOME=\"$folder\" Render \"$built/") +
                                               (isPlugin ? "Vorlan3.vst" : "Resources") +
                                               "\" Click.wav Both Both.wav");
        ASSERT_EQ(command.status, 0) << command.text;
        heard[isPlugin] = Sound::read(folder / "Both.wav").left;
        heard[isPlugin].resize(44100);
    }
    EXPECT_GT(furthest(heard[0], Samples(44100)), 0.001);
    EXPECT_LT(furthest(heard[0], heard[1]), 1e-7);
}
