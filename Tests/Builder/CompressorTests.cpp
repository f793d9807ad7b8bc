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

// Compressors whose times are known, recorded and measured as makers do it.
namespace {

constexpr double release = 0.15;         // seconds
constexpr double measuringLoss = 3.9;    // decibels that the filter takes off the tone

double gainAt(double level)    // both in decibels
{
    return std::min(0.0, -0.75 * (level + 36));
}

enum Follows { levels, powers, decibels };

struct Compressor {
    Follows follows;
    double attack;

    int type() const { return follows == powers; }
    void play(CoreArry<double>& signal, const CoreEnvu::CoreEnlc& tone) const
    {
        if (follows == decibels)
            return followDecibels(signal, tone);
        CoreDysm device(std::make_shared<CorePool>(), nullptr);
        const auto add = [&device](CoreDysm::iCrawtypes list, double weight, double value) {
            auto* step = device.steps[list].bnset(CoreButl::order(weight, CoreButl::dCsortscale));
            step->weight = weight;
            step->csv = value;
        };
        add(CoreDysm::iCrawtau1, 1, attack);
        add(CoreDysm::iCrawtau2, 1, release);
        for (int level = -100; level <= 0; ++level)
            add(CoreDysm::iCrawvca, level, gainOf(gainAt(level)));
        device.simlt(tone.rate, 0, 0, signal, type(), false);
    }
    // Where its follower is at a gain, for each level of the tone.
    void tabulate(CoreList<CoreEnvu::SORTEDLOC>& table) const
    {
        for (int level = -36; level <= 0; ++level) {
            const double x = gainAt(level) - measuringLoss;
            CoreEnvu::SORTEDLOC& point = *table.bnset(CoreButl::order(x, CoreButl::dCsortscale));
            point.x = x;
            point.y = follows == decibels ? level + 36 : gainOf(follows == powers ? 2 * level : level);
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
    // The recording comes late, and with noise.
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
        CoreAnsx report;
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
    // The attack times that one fit finds from a first guess. Steps that the tone doesn't leave have none.
    std::vector<double> fit(double guess)
    {
        std::vector<std::pair<double, double>> gains, attacks;
        for (int level = -36; level <= 0; ++level)
            gains.emplace_back(level, gainOf(gainAt(level)));
        for (const double level : {0.25, 0.5, 0.75, 1.0})
            attacks.emplace_back(level, guess);
        CoreEnvu::Comparison with = device.fit;
        with.vcadoc = document("Gains", gains);
        with.attackdoc = document("Attacks", attacks);
        with.releasedoc = document("Releases", {{1, release}});
        with.measuredwav = folder / "device.wav";
        with.alignedwav = folder / "aligned.wav";
        with.simulatedwav = folder / "simulated.wav";
        with.fittedwav = folder / "fitted.wav";
        CoreAnsx log;
        EXPECT_TRUE(CoreEnvu::umtch(pool, device.tone, device.model, with, log)) << log.c_str();

        CoreDysm fitted(pool, std::make_shared<CoreFsys>(pool));
        fitted.ldraw(with.attackdoc, CoreDysm::iCrawtau1);
        std::vector<double> times;
        for (int i = 0; i < fitted.steps[0].size(); ++i)
            if (fitted.steps[0][i]->weight > 0)
                times.push_back(fitted.steps[0][i]->csv);
        return times;
    }

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    const TemporaryFolder folder;
    MeasuredDevice device;
};

}

TEST(Compressors, HaveTheSameTimesHoweverTheyAreRecorded)
{
    std::vector<double> expected;
    for (const int rate : {48000, 44100, 96000})
        for (const int latency : {0, 7, 9, 17, 21, 40}) {
            Bench bench;
            bench.device.tone.levels = 3;
            CoreEnvu::CoreEnlc tone = bench.device.tone;
            tone.rate = rate;    // unlike the document's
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

TEST(Compressors, AreMeasuredByATableAndAFit)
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
            bench.device.tone.levels = 1;    // a fit looks at the loudest
            bench.record(compressor, bench.device.tone);
            const std::vector<double> fitted = bench.fit(built[0]);
            EXPECT_FALSE(fitted.empty());
            for (const double time : fitted)
                EXPECT_NEAR(time, attack, 0.25 * attack) << "from " << built[0];
            for (const double time : bench.fit(attack))
                EXPECT_NEAR(time, attack, 0.02 * attack);
        }
}
