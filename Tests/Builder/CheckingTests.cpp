/*
 * Checks how models behave when they are simulated, and how split responses are replayed. Small
 * models are written to a temporary folder, and the simulation returns a report and, on request, a
 * WAV file of the settling level. The expected values follow from exponential curves with known
 * time constants. A last test covers the format of signed numbers in reports.
 */
#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreEnvu.h"
#include "CoreWvfr.h"
#include "Files.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <gmock/gmock.h>

namespace {

using CoreEnlc = CoreEnvu::CoreEnlc;
using testing::HasSubstr;

constexpr int rate = 48000;
const auto pool = std::make_shared<CorePool>();

// A model with a point at each of the given levels. All points have the same time.
struct Model {
    Model(const std::vector<std::string>& levels, double time)
    {
        std::string elements;
        for (const std::string& level : levels) {
            // The same text serves as the file's name and as the level, so a test recognizes each
            // point in the report.
            elements += "<ELEMENT><FILENAME>" + level + ".csv</FILENAME><BUSWEIGHT>" + level +
                        "</BUSWEIGHT></ELEMENT>";
            replaceFile(folder / (level + ".csv"), CoreRcsv::crtcn(&time, 1));
        }
        replaceFile(path, "<VECTOR>" + elements + "</VECTOR>");
    }
    // Runs the simulation and returns its report. Tests that need the curve pass a path as the
    // output.
    std::string check(const CoreEnlc& enlc, CoreEnvu::Settling how, const CoreAnsx& output = "0")
    {
        CoreAnsx text;
        CoreEnvu::posts(pool, path, output, enlc, {.exptype = 0}, how, text);
        return text.str();
    }

    TemporaryFolder folder;
    // Depends on the folder, which therefore has to be declared first.
    const std::string path = folder / "model.xml";
};

std::string timesOf(double elapsed, double steady, double full)
{
    return "Elapsed: " + CoreAnsx().sprintf("%f", elapsed).str() +
           " - Time: " + CoreAnsx().sprintf("%f", steady).str() + " - Steady " +
           CoreAnsx().sprintf("%f", full).str() + "\n";
}

}

TEST(Checking, aReleaseSettlesWithTheTimeConstantOfItsModel)
{
    const CoreEnlc enlc{.rate = rate, .release = true, .secondlength = 2, .kscale = true};
    // The levels are out of order on purpose, as the report has to list them sorted.
    Model model({"0.25", "0.75", "0.5"}, 0.0001);    // 0.1 s, in thousands of seconds
    const CoreAnsx wave = model.folder / "settling.wav";
    const std::string report = model.check(enlc, {.steadyValue = 1e-6}, wave);
    // The steady value becomes a point of its own at the level 1, with a time of 1 ms.
    EXPECT_THAT(report, HasSubstr(" - FIXSTEADY = 1.000000 0.000001\n - 0.75.csv = 0.750000 0.000100\n"
                                  " - 0.5.csv = 0.500000 0.000100\n - 0.25.csv = 0.250000 0.000100\n"));

    CoreArry<double> levels;
    int fileRate;
    ASSERT_TRUE(CoreWvfr::debgr(wave, levels, fileRate));
    ASSERT_EQ(levels.size(), 2u * rate);
    int steady = 0, end = 0;
    // The level falls from 1, so these loops find the first samples below 0.01 and below 0.00001.
    while (levels[steady] >= 0.01)
        ++steady;
    while (levels[end] >= 1e-5)
        ++end;
    // Falling to a hundredth takes 0.1 s * ln(100) = 0.46 s. The tolerance is wide, because near
    // the level 1 the much shorter steady time has an influence.
    EXPECT_NEAR(steady / double(rate), 0.1 * std::log(100), 0.03);
    // From there it falls to a thousandth, in 0.1 s * ln(1000) = 0.69 s. Below the lowest point
    // the time stays constant, so this has to be precise.
    EXPECT_NEAR((end - steady) / double(rate), 0.1 * std::log(1000), 1e-3);
    EXPECT_THAT(report, HasSubstr(timesOf(end / double(rate), steady / double(rate), 1 / double(rate))));
}

TEST(Checking, reportsEachPointOfTheModelWithItsTime)
{
    CoreEnlc enlc{.rate = rate, .secondlength = 1};
    Model full({"0.5", "1"}, 0.01);
    // The steady value replaces the time of the point at the level 1, and a zero leaves that point
    // its own 0.01 s.
    EXPECT_THAT(full.check(enlc, {.steadyValue = 0.02}),
                HasSubstr(" - 0.5.csv = 0.500000 0.010000\n - 1.csv = 1.000000 0.020000\n"));
    EXPECT_THAT(full.check(enlc, {.steadyValue = 0}), HasSubstr(" - 1.csv = 1.000000 0.010000\n"));

    Model outside({"../0.5"}, 0.01);    // a file name that leaves the model's folder
    EXPECT_THAT(outside.check(enlc, {.steadyValue = 0}), HasSubstr(" - 0.5.csv = "));

    Model empty({}, 0);
    // A model without points still gives a line of times, while a damaged one gives no report at
    // all.
    EXPECT_EQ(empty.check(enlc, {.steadyValue = 0}), timesOf(0, 0, 0));
    replaceFile(empty.path, "<VECTOR>");
    EXPECT_EQ(empty.check(enlc, {}), "") << "a damaged model";
}

TEST(Checking, reportsAFileThatCannotBeWritten)
{
    Model model({"0.5"}, 0.01);
    const CoreAnsx wave = model.folder / "missing/settling.wav";
    EXPECT_THAT(model.check({.rate = rate, .secondlength = 0.01}, {}, wave),
                HasSubstr(("NOT SAVED " + wave + "\n").str()));
}

// Replaying the stretches of a split response has to reproduce the response.
TEST(Replay, givesTheResponseThatWasSplit)
{
    TemporaryFolder folder;
    for (const bool falling : {true, false}) {
        Samples response(rate);
        for (int i = 0; i < rate; ++i) {
            // The time constant is 2400 samples, or 0.05 s.
            const double rest = std::exp(-i / 2400.0);
            response[i] = falling ? rest : 1 - rest;
        }
        CoreArry<CoreEnvu::SPLITLOC> segments;
        CoreAnsx text;
        CoreEnvu::split(pool, response, rate, CoreButl::dCu / rate,
                        {.segments = 5,
                         .bottomMargin = 0.01,
                         .topMargin = 0.001,
                         .exptype = 0,
                         .falling = falling,
                         .maximumError = 0.01},
                        segments, text);

        // The direction has to match the one that was split.
        const CoreEnlc enlc{.rate = rate, .period = 1000, .release = falling};
        // Both ways to replay have to meet the same expectations.
        for (const auto replay : {CoreEnvu::rcnst, CoreEnvu::rcnsv}) {
            const CoreAnsx path = folder / "replayed.wav";
            ASSERT_TRUE(replay(pool, path, enlc, {.exptype = 0}, 4800, segments, 0));
            CoreArry<double> replayed;
            int fileRate;
            ASSERT_TRUE(CoreWvfr::debgr(path, replayed, fileRate));
            ASSERT_EQ(replayed.size(), 99u);
            // The replay has one value for each period of the tone, which is 48000 / 1000 = 48
            // samples. The tolerance equals the maximum error that the split was given.
            for (int i = 0; i < 99; ++i)
                EXPECT_NEAR(replayed[i], response[48 * i], 0.01) << "value " << i;
        }
    }
}

TEST(Replay, writesNoFileWithoutSegments)
{
    TemporaryFolder folder;
    CoreArry<CoreEnvu::SPLITLOC> segments(3);
    // Having nothing to replay counts as success, so the result alone doesn't tell whether a file
    // exists.
    EXPECT_TRUE(
        CoreEnvu::rcnst(pool, folder / "none.wav", {.rate = rate, .period = 1000}, {}, 480, segments));
    EXPECT_FALSE(isFile(folder / "none.wav"));
}

TEST(Reports, showTheSignOfANumber)
{
    EXPECT_EQ(CoreDysm::prtvl(0.5), "+0.500000000");
    EXPECT_EQ(CoreDysm::prtvl(-0.25), "-0.250000000");
    // Negative zero isn't less than zero, so it gets the plus, and the number itself still prints
    // its minus.
    EXPECT_EQ(CoreDysm::prtvl(-0.0), "+-0.000000000");
}
