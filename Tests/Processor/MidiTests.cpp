#include "CoreMidi.h"

#include <gtest/gtest.h>

namespace {

constexpr CoreMidi::Message volume{.channel = 0, .type = 176, .number = 7, .value = 127};

}

TEST(Midi, aSliderFollowsItsMidiController)
{
    CoreMidi midi;
    midi.setms(0, 176, 7);
    midi.setms(1, 7, -1);    // the panel passes the same controller in this form
    midi.setms(2, -1, -1);
    EXPECT_TRUE(midi.getms(2).learning);

    EXPECT_FALSE(midi.actvt());
    const auto moved = midi.mdctr(0, volume);
    for (const int slider : {0, 1, 2})
        EXPECT_EQ(moved[slider], 1.0f) << slider;
    EXPECT_FALSE(moved[3]);
    EXPECT_EQ(midi.getms(2).number, 7);
    EXPECT_EQ(midi.getms(0).channel, 1);
    EXPECT_TRUE(midi.actvt());
    EXPECT_FALSE(midi.actvt());

    for (const auto& [slider, type, number] : {std::tuple(-1, 176, 7), {8, 176, 7}, {3, 128, -1}})
        midi.setms(slider, type, number);
    EXPECT_EQ(midi.getms(3).number, 127);
}

TEST(Midi, aMessageWaitsForItsFrame)
{
    CoreMidi midi;
    midi.setms(0, 176, 7);
    EXPECT_FALSE(midi.mdctr(100, volume)[0]);
    EXPECT_FALSE(midi.updte(64)[0]);
    EXPECT_TRUE(midi.updte(36)[0]);
    EXPECT_EQ(midi.getel(), 0);

    midi.mdctr(1'000'000, volume);
    EXPECT_TRUE(midi.updte(-1)[0]);
}
