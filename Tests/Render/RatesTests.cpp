#include "ReferenceSound.h"
#include "Renderer.h"
#include "RunCommand.h"

#include <gtest/gtest.h>

namespace {

// Changes the sample rate while the engine runs, as a host does. If necessary, reloads the program, as the
// plug-in's controller does.
void tellRate(CorePrcs& engine, int rate)
{
    engine.setbi(Property::rate, rate);
    if (engine.getbb(Property::needsRate))
        runCommand(engine, "DYNAMICRELOAD");
}

// Plays a sudden loud noise, after a silence in which all fades end.
std::array<Samples, 2> play(CorePrcs& engine, int rate)
{
    constexpr int frames = 512;
    const int silence = rate * 3 / 5 / frames * frames, all = silence + rate / 8 / frames * frames;
    Samples input(silence);
    std::ranges::copy(noise(5, all - silence), std::back_inserter(input));
    std::array<Samples, 2> output = {Samples(all), Samples(all)};
    for (int at = 0; at < all; at += frames)
        engine.prcss({.inputs = {.rows = {&input[at], &input[at]}, .doubles = true},
                      .outputs = {.rows = {&output[0][at], &output[1][at]}, .doubles = true},
                      .frames = frames});
    return output;
}

}

TEST(Rates, programsSoundTheSameWheneverTheHostSetsTheRate)
{
    for (const int rate : {44100, 96000, 192000}) {
        std::vector<CoreAnsx> programs = Renderer(RESOURCES, rate).programs();
        programs.push_back("Through");
        for (const CoreAnsx& program : programs) {
            const int first = rate == 44100 ? 192000 : 44100;
            SCOPED_TRACE(testing::Message() << program.str() << " from " << first << " to " << rate);
            Renderer before(RESOURCES, rate), after(RESOURCES, first);
            before.choose(program);
            after.choose(program);
            tellRate(after.engine(), rate);
            EXPECT_EQ(after.latency(), before.latency());
            const auto expected = play(before.engine(), rate), heard = play(after.engine(), rate);
            for (const int channel : {0, 1})
                EXPECT_LT(furthest(heard[channel], expected[channel]), 1e-9);
        }
    }
}
