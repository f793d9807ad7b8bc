#include "ProgramRig.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

// Tests of a program's units, such as oscillators and followers, while a processor plays the program.

TEST(Units, theDelayerDelaysTheSound)
{
    const DataFolder data;
    data.program("Delay", "<A1><MUTE>0.0</MUTE></A1><DELAYER><DELAY>1000000</DELAY>"
                          "<FUN1><A>ON</A><B>500000</B><FUN>+a(1ms) range b</FUN></FUN1></DELAYER>");
    LoadedProcessor processor(data);
    ASSERT_TRUE(processor.load(0));
    processor.smpby(false, false, false);

    HostStream host{processor};
    HostStream::Samples signal(60000);
    host.play(signal);    // plays until the fade to the program has ended
    signal[0] = 1;
    const HostStream::Samples heard = host.play(signal)[0];
    const auto loudest = std::ranges::max_element(heard);
    EXPECT_NEAR(*loudest, 1, 1e-9);
    EXPECT_EQ(loudest - heard.begin(), 22050 + processor.delay());
}

// A user edits a program's units, and applies the changes while the program plays.
TEST(UnitThreads, canBeEditedWhileTheSoundPlays)
{
    const DataFolder data;
    data.program("Edited", "<A1><MUTE>0.0</MUTE></A1><EVF1><EXP>1</EXP></EVF1><EVF2><EXP>38</EXP></EVF2>"
                           "<LFO1><SHAPE>Sine</SHAPE><MAXRATE>9</MAXRATE></LFO1><FUN1><A>LFO1</A></FUN1>"
                           "<DNM1><INPUTSOURCE>EVF1</INPUTSOURCE></DNM1>"
                           "<ENV1><CONTROL><ACTIVSOURCE>LFO1</ACTIVSOURCE></CONTROL></ENV1>");
    LoadedProcessor processor(data);
    ASSERT_TRUE(processor.load(0));
    processor.smpby(false, false, false);

    std::atomic<bool> playing = true;
    int edits = 0;
    std::thread user([&] {
        for (; playing; ++edits) {
            const CorePrcs::CoreBnst unit{edits % 2, 0};
            processor.setbh(Property::followerType, static_cast<short>(edits * 7 % 58), &unit);
            processor.setbl(Property::minAttack, edits % 1000, &unit);
            processor.setbv(Property::takeUpFollower, &unit);
            processor.setbs(Property::lfoShape, edits % 3 ? "Sine" : "Square", &unit);
            processor.setbs(Property::function, edits % 3 ? "a+b" : "a*b", &unit);
            processor.setbs(Property::setFunctionA, edits % 2 ? "LFO1" : "EVF1", &unit);
            processor.setbs(Property::dynamicsInput, edits % 2 ? "EVF2" : "EVF1", &unit);
            processor.setbv(Property::takeUpDynamics, &unit);
            processor.setbs(Property::activationSource, edits % 2 ? "LFO1" : "MIX1", &unit);
            processor.setbv(Property::takeUpEnvelope, &unit);
        }
    });
    HostStream host{processor, 100};
    const HostStream::Samples signal(5000, 0.5);
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
    bool finite = true;
    while (std::chrono::steady_clock::now() < end) {
        const HostStream::Samples heard = host.play(signal)[0];
        finite = finite && std::ranges::all_of(heard, [](double sample) { return std::isfinite(sample); });
    }
    playing = false;
    user.join();
    EXPECT_TRUE(finite);
    EXPECT_GT(edits, 10);
}
