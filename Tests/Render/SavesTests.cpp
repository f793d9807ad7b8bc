#include "Files.h"
#include "ReferenceSound.h"
#include "Renderer.h"
#include "RunCommand.h"

#include <gtest/gtest.h>

// A shipped program must be the same after a musician has saved it or tried its switches.
namespace {

// Returns both texts around their first difference, or an empty text if they are equal.
std::string difference(const CoreAnsx& a, const CoreAnsx& b)
{
    const auto [there, here] = std::ranges::mismatch(a.str(), b.str());
    const size_t at = there - a.str().begin();
    return a == b ? "" : a.str().substr(at < 40 ? 0 : at - 40, 200) + " | " + b.str().substr(at, 160);
}

class SavedPrograms : public testing::Test {
protected:
    void forAll(auto check)
    {
        std::vector<CoreAnsx> programs = renderer.programs();
        programs.push_back("Through");
        for (const CoreAnsx& program : programs) {
            SCOPED_TRACE(program.str());
            renderer.choose(program);
            check(renderer.engine());
        }
    }
    static void run(CorePrcs& engine, const char* command, const char* name, const char* text)
    {
        runCommand(engine, command, {{name, text}, {"NEWPROGRAM", engine.getbi(Property::program)}});
    }

    static constexpr int rate = 44100;
    Renderer renderer{RESOURCES, rate};
};

}

TEST_F(SavedPrograms, giveTheSameStateEachTime)
{
    forAll([](CorePrcs& engine) {
        const CoreAnsx first = engine.getbs(Property::programState);
        EXPECT_EQ(difference(engine.getbs(Property::programState), first), "");
    });
}

TEST_F(SavedPrograms, areUnchangedAfterASwitchIsTurnedOnAndOff)
{
    // A second of silence, until every fade has ended.
    Sound input{.rate = rate, .channels = 1, .left = Samples(rate)};
    std::ranges::copy(noise(5, rate / 4), std::back_inserter(input.left));
    forAll([&](CorePrcs& engine) {
        const CoreAnsx text = engine.getbs(Property::programState);
        const Sound before = renderer.play(input);
        for (const auto& [command, variable] :
             {std::pair("CHANGEHYBRID", "BVFORCEHYBRID"), {"CHANGEMONO", "BVFORCEMONO"}}) {
            run(engine, command, variable, "1");
            run(engine, command, variable, "0");
            EXPECT_EQ(difference(engine.getbs(Property::programState), text), "") << command;
            // Files round some values, so the sound may differ slightly.
            EXPECT_LT(furthest(renderer.play(input).left, before.left), 1e-6) << command;
        }
    });
}

TEST_F(SavedPrograms, soundNoLongerThanTheirReportedTail)
{
    forAll([&](CorePrcs& engine) {
        const Sound output = renderer.play({.rate = rate, .channels = 1, .left = noise(5, rate / 4)});
        double loudest = 0;
        for (const double sample : output.left)
            loudest = std::max(loudest, std::abs(sample));
        long end = output.frames();
        while (end > 0 && std::abs(output.left[end - 1]) < loudest / 1000)
            --end;
        const long told = engine.getbl(Property::tail);
        EXPECT_GE(told, end - rate / 4);
        EXPECT_LE(told, 2 * std::max<long>(end - rate / 4, rate));
    });
}

// Sessions can hold programs of older versions, which use these responses.
TEST(SavedSessions, findResponsesThatNoProgramUsesNow)
{
    for (const char* name : {"Plate", "Room near dead", "Room middle dead", "Room far dead"})
        EXPECT_TRUE(isFile(std::string(RESOURCES) + "Vectors/" + name + ".wav")) << name;
}
