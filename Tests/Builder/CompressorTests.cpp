#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreHdco.h"
#include "CoreWavs.h"
#include "Files.h"
#include "Levels.h"
#include "MeasuredDevice.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <regex>

// Simulated compressors with known times are recorded and measured, as makers do it with a device.
namespace {

constexpr double measuringLoss = 3.9;    // decibels that the measuring filter takes off the tone

double gainAt(double level)    // returns the gain at a level, both in decibels
{
    return std::min(0.0, -0.75 * (level + 36));
}

void addTo(CoreList<CoreEnvu::SORTEDLOC>& table, double x, double y)
{
    CoreEnvu::SORTEDLOC& point = *table.bnset(CoreButl::order(x, CoreButl::dCsortscale));
    point.x = x;
    point.y = y;
}

enum Follows { levels, powers, decibels };

struct Compressor {
    Follows follows;
    double attack;    // seconds
    double release = 0.15;
    double lookahead = 0;    // seconds, a multiple of the tone's period

    int type() const { return follows == powers; }
    void play(CoreArry<double>& signal, const CoreEnvu::CoreEnlc& tone) const
    {
        if (follows == decibels)
            return followDecibels(signal, tone);
        CoreDysm device(std::make_shared<CorePool>(), nullptr);
        const auto add = [&device](CoreDysm::iCrawtypes list, double weight, double value) {
            auto* entry = device.lists[list].bnset(CoreButl::order(weight, CoreButl::dCsortscale));
            entry->weight = weight;
            entry->csv = value;
        };
        add(CoreDysm::iCrawtau1, 1, attack);
        add(CoreDysm::iCrawtau2, 1, release);
        for (int level = -100; level <= 0; ++level)
            add(CoreDysm::iCrawvca, level, gainOf(gainAt(level)));
        device.simlt(tone.rate, 0, 0, signal, type(), false);
        if (lookahead > 0)
            hearEarly(signal, tone);
    }
    // Simulates a lookahead: moves the processed tone to an earlier time. The shift is a whole number of the
    // tone's periods, so only the gain changes earlier.
    void hearEarly(CoreArry<double>& signal, const CoreEnvu::CoreEnlc& tone) const
    {
        const int lead = tone.samples(lookahead);
        const auto [begin, end] = tone.bursts()[0];
        CoreDysm::sync_(signal, lead);
        std::fill(signal.begin(), signal.begin() + begin, 0.0);
        std::copy(signal.begin() + end - 2 * lead, signal.begin() + end - lead, signal.begin() + end - lead);
    }
    // Fills a table with the follower's value for each measured gain, up to a constant factor.
    void tabulate(CoreList<CoreEnvu::SORTEDLOC>& table) const
    {
        for (int level = -36; level <= 0; ++level) {
            addTo(table, gainAt(level) - measuringLoss,
                  follows == decibels ? level + 36 : gainOf(follows == powers ? 2 * level : level));
        }
    }

    void followDecibels(CoreArry<double>& signal, const CoreEnvu::CoreEnlc& tone) const
    {
        double gain = 0;
        for (int i = 0; i < std::ssize(signal); ++i) {
            const int place = i % tone.stepSamples() - tone.samples(tone.pause);
            const bool sounds = place >= 0 && place < tone.samples(tone.tonelength);
            const double target = sounds ? gainAt(tone.levelOf(i / tone.stepSamples())) : 0;
            gain += (target - gain) * (1 - std::exp(-1 / ((target < gain ? attack : release) * tone.rate)));
            signal[i] *= gainOf(gain);
        }
    }
};

struct Times : DataCollector {
    void addit(const CoreAnsx&, long, const char* data) override
    {
        seconds.push_back(CoreAnsx(data).ToDouble());
    }
    std::vector<double> seconds;
};

struct Bench {
    Bench()
    {
        for (int level = -36; level <= 0; ++level)
            gains.emplace_back(level, gainOf(gainAt(level)));
    }
    // Writes a recording of the compressor that is `latency` samples late and has noise at -90 dB.
    void record(const Compressor& compressor, const CoreEnvu::CoreEnlc& tone, int latency = 0)
    {
        CoreArry<double> signal;
        CoreEnvu::ctnmn(signal, tone);
        compressor.play(signal, tone);
        CoreDysm::sync_(signal, -latency);
        const Samples hiss = noise(1, static_cast<int>(signal.size()));
        for (int i = 0; i < std::ssize(signal); ++i)
            signal[i] += hiss[i] * gainOf(-90);
        CoreWvfw::exprt(folder / "device.wav", 1, tone.rate, signal.size(), signal.data(), nullptr, true);
    }
    std::vector<double> build(CoreList<CoreEnvu::SORTEDLOC>* table = nullptr)
    {
        const auto times = std::make_shared<Times>();
        report = "";
        CoreEnvu(pool, std::make_shared<CoreFsys>(pool, folder / ""))
            .bldmn({.measurement = "device.wav",
                    .modelFile = "device.xml",
                    .collector = times,
                    .table = table,
                    .keyOffset = CoreButl::dCsortscale},
                   device.tone, device.model, report);
        return times->seconds;
    }
    CoreAnsx document(const std::string& name, const std::vector<std::pair<double, double>>& points) const
    {
        std::string elements;
        for (const auto& [level, value] : points) {
            const std::string file = name + " " + CoreAnsx(level).str() + ".csv";
            std::ofstream(folder / file) << CoreRcsv::crtcn(&value, 1).str();
            elements += "<ELEMENT><FILENAME>" + file + "</FILENAME><BUSWEIGHT>" + CoreAnsx(level).str() +
                        "</BUSWEIGHT></ELEMENT>";
        }
        replaceFile(folder / (name + ".xml"), "<VECTOR>" + elements + "</VECTOR>");
        return folder / (name + ".xml");
    }
    // Sets `gains` to the measured gains in the report of the last `build`.
    void takeMeasuredGains()
    {
        gains.clear();
        const std::string lines = report.str();
        const std::regex line("Gain \\((\\S+) dB\\) = (\\S+) dB");
        for (std::sregex_iterator found(lines.begin(), lines.end(), line), end; found != end; ++found)
            gains.emplace_back(CoreAnsx((*found)[1].str()).ToDouble(),
                               gainOf(CoreAnsx((*found)[2].str()).ToDouble()));
    }
    // Runs one fit that starts from the given times, in seconds. Returns the fitted release times if
    // `tone.release` is set, otherwise the attack times.
    std::vector<double> fit(double attack, double release)
    {
        std::vector<std::pair<double, double>> attacks, releases;
        for (const double level : {0.25, 0.5, 0.75, 1.0}) {
            attacks.emplace_back(level, attack);
            releases.emplace_back(level, release);
        }
        CoreEnvu::Comparison with = device.fit;
        with.vcadoc = document("Gains", gains);
        with.attackdoc = document("Attacks", attacks);
        with.releasedoc = document("Releases", releases);
        with.measuredwav = folder / "device.wav";
        with.alignedwav = folder / "aligned.wav";
        with.simulatedwav = folder / "simulated.wav";
        with.fittedwav = folder / "fitted.wav";
        CoreAnsx log;
        EXPECT_TRUE(CoreEnvu::umtch(pool, device.tone, device.model, with, log)) << log.c_str();

        const bool released = device.tone.release;
        const auto list = released ? CoreDysm::iCrawtau2 : CoreDysm::iCrawtau1;
        CoreDysm fitted(pool, std::make_shared<CoreFsys>(pool));
        fitted.ldraw(released ? with.releasedoc : with.attackdoc, list);
        std::vector<double> times;
        for (int i = 0; i < fitted.lists[list].size(); ++i)
            times.push_back(fitted.lists[list][i]->csv);
        EXPECT_FALSE(times.empty());
        return times;
    }

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    const TemporaryFolder folder;
    MeasuredDevice device;
    CoreAnsx report;                                 // log of the last `build`
    std::vector<std::pair<double, double>> gains;    // the model's curve: level in decibels, linear gain
};

}

TEST(Compressors, haveTheSameTimesAtAnyRateAndLatency)
{
    std::vector<double> expected;
    for (const int rate : {48000, 44100, 96000})
        for (const int latency : {0, 7, 9, 17, 21, 40}) {
            Bench bench;
            bench.device.tone.levels = 3;
            CoreEnvu::CoreEnlc tone = bench.device.tone;
            tone.rate = rate;    // may differ from the rate in the device's settings
            bench.record({decibels, 0.02}, tone, latency);
            const std::vector<double> times = bench.build();
            if (expected.empty())
                expected = times;
            ASSERT_EQ(times.size(), 3);
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(times[i], expected[i], std::max(0.2 * expected[i], 0.001))
                    << rate << " Hz, " << latency << " samples late";
        }
}

TEST(Compressors, aTableAndAFitFindTheirAttackTimes)
{
    for (const double attack : {0.005, 0.02, 0.08})
        for (const Follows follows : {decibels, levels, powers}) {
            SCOPED_TRACE(testing::Message() << attack << " s, follower " << follows);
            const Compressor compressor{follows, attack};
            Bench bench;
            bench.device.model.exptype = compressor.type();
            bench.device.model.segments = 1;
            bench.record(compressor, bench.device.tone);
            CoreList<CoreEnvu::SORTEDLOC> table;
            compressor.tabulate(table);
            const std::vector<double> built = bench.build(&table);
            ASSERT_EQ(built.size(), 9);
            if (follows == decibels) {
                for (const double time : built)
                    EXPECT_NEAR(time, attack, 0.2 * attack);
                continue;
            }
            bench.device.tone.levels = 1;
            bench.record(compressor, bench.device.tone);
            for (const double time : bench.fit(built[0], compressor.release))
                EXPECT_NEAR(time, attack, 0.02 * attack) << "from " << built[0];
        }
}

// A first guess may be four times too short or too long. A correct guess must stay as it is.
TEST(Compressors, areFittedFromAFirstGuess)
{
    constexpr struct {
        Compressor compressor;
        int rate;
        bool released;
    } cases[] = {
        {{levels, 0.08}, 48000, false},
        {{powers, 0.08}, 44100, false},
        {{levels, 0.01, 0.15, 0.003}, 48000, false},
        {{levels, 0.005, 0.06}, 48000, true},
        {{powers, 0.08, 0.15}, 44100, true},    // the attack hardly reaches the top entry before the release
    };
    for (const auto& [compressor, rate, released] : cases) {
        Bench bench;
        bench.device.model.exptype = compressor.type();
        CoreEnvu::CoreEnlc& tone = bench.device.tone;
        tone.levels = 1;
        tone.rate = rate;
        tone.pause = 0.1;
        tone.tonelength = 0.3;
        if (released) {
            tone.release = true;
            tone.holdseries = false;
            tone.secondlength = 0.6;
            tone.secondoffset = -6;
        }
        bench.record(compressor, tone, 7);
        for (const double factor : {0.25, 1.0, 4.0}) {
            SCOPED_TRACE(testing::Message()
                         << compressor.attack << " s, " << compressor.release << " s at " << rate
                         << " Hz, follower " << compressor.follows << ", guess " << factor);
            const double time = released ? compressor.release : compressor.attack;
            const std::vector<double> fitted = bench.fit(compressor.attack * (released ? 1 : factor),
                                                         compressor.release * (released ? factor : 1));
            for (const double found : fitted)
                EXPECT_NEAR(found, time, 0.02 * time);
        }
    }
}

// The gains are measured for the levels of the tone. A model's follower measures a lower level for the same
// tone, but the fitted times must still be right.
TEST(Compressors, areFittedWithTheGainsThatWereMeasured)
{
    constexpr struct {
        Compressor compressor;
        double loudest, length;
        int levels;
    } cases[] = {
        {{powers, 0.02}, 0, 0.15, 37}, {{levels, 0.08}, -26, 0.4, 11},    // -26 dB: 10 dB above the threshold
    };
    for (const auto& [compressor, loudest, length, levels] : cases) {
        Bench bench;
        bench.device.model.exptype = compressor.type();
        bench.device.model.segments = 1;
        bench.device.tone.startlevel = loudest;
        bench.device.tone.levels = levels;
        bench.device.tone.levelstep = 1;
        bench.device.tone.tonelength = length;
        bench.device.tone.pause = 0.05;
        bench.record(compressor, bench.device.tone);
        bench.build();
        bench.takeMeasuredGains();
        ASSERT_EQ(bench.gains.size(), levels);
        for (const double time : bench.fit(1.7 * compressor.attack, compressor.release))
            EXPECT_NEAR(time, compressor.attack, 0.05 * compressor.attack);
    }
}

// A table of measured gains also holds levels below the threshold, at which the device does nothing. These
// levels must not spoil the times.
TEST(Compressors, levelsBelowTheThresholdDontSpoilTheirTimes)
{
    const Compressor compressor{decibels, 0.02};
    for (const int rate : {44100, 48000, 96000}) {
        Bench bench;
        bench.device.model.exptype = compressor.type();
        bench.device.tone.levels = 16;
        bench.device.tone.tonelength = 0.25;
        bench.device.tone.pause = 0.2;
        CoreEnvu::CoreEnlc tone = bench.device.tone;
        tone.rate = rate;
        bench.record(compressor, tone);
        bench.build();
        bench.takeMeasuredGains();
        CoreList<CoreEnvu::SORTEDLOC> table;
        for (const auto& [level, gain] : bench.gains)
            addTo(table, decibelsOf(gain) - measuringLoss, level);
        const std::vector<double> times = bench.build(&table);
        EXPECT_EQ(times.size(), 9) << "those above -25 dB";
        for (const double time : times)
            EXPECT_NEAR(time, compressor.attack, 0.1 * compressor.attack) << rate << " Hz";
    }
}
