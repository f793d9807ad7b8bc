#include "CoreButl.h"
#include "CoreDysm.h"
#include "ReferenceSound.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr auto attacks = CoreDysm::iCrawtau1;
constexpr auto releases = CoreDysm::iCrawtau2;
constexpr auto gains = CoreDysm::iCrawvca;

struct Point {
    double weight, value;
};

struct Simulator : CoreDysm {
    Simulator() : CoreDysm(std::make_shared<CorePool>(), nullptr) {}

    void fill(iCrawtypes rt, const std::vector<Point>& points)
    {
        for (const Point& point : points) {
            CoreStlc& entry = *lists[rt].bnset(CoreButl::order(point.weight, CoreButl::dCsortscale));
            entry.weight = point.weight;
            entry.csv = point.value;
        }
    }
    std::vector<double> weights(iCrawtypes rt) const { return column(rt, &CoreStlc::weight); }
    std::vector<double> values(iCrawtypes rt) const { return column(rt, &CoreStlc::csv); }
    std::vector<double> column(iCrawtypes rt, double CoreStlc::*field) const
    {
        std::vector<double> numbers;
        for (int i = 0; i < lists[rt].size(); ++i)
            numbers.push_back(lists[rt][i]->*field);
        return numbers;
    }

    void mark(iCrawtypes rt, int entry, int start, int end)
    {
        hints[rt][entry] = {.valid = true, .index = entry, .taustart = start, .tauend = end};
    }
    std::vector<std::pair<int, int>> spans(iCrawtypes rt)
    {
        std::vector<std::pair<int, int>> found;
        for (unsigned i = 0; i < hints[rt].size(); ++i)
            found.emplace_back(hints[rt][i].taustart, hints[rt][i].tauend);
        return found;
    }

    CoreAnsx log;
};

CoreArry<double> arrayOf(const std::vector<double>& values)
{
    CoreArry<double> array(static_cast<unsigned>(values.size()));
    std::ranges::copy(values, array.begin());
    return array;
}

std::vector<double> contents(const CoreArry<double>& array)
{
    return {array.begin(), array.end()};
}

CoreArry<double> moved(const std::vector<double>& values, int later)
{
    CoreArry<double> array = arrayOf(values);
    CoreDysm::sync_(array, -later);
    return array;
}

}

// The model

TEST(Simulator, interpolatesGainsByTheDistanceFromTheLowerEntry)
{
    Simulator even, wide;
    even.fill(gains, {{-20, 1}, {-19, 0.9}, {-18, 0.8}});
    wide.fill(gains, {{-20, 1}, {-10, 0.5}});
    for (const auto [level, gain] : {Point{-19.5, 0.95}, {-19, 0.9}, {-30, 1}, {0, 0.8}})
        EXPECT_NEAR(even.dbvca(level), gain, 1e-12) << level;
    EXPECT_NEAR(wide.dbvca(-18), 0, 1e-12);

    Simulator half;
    half.fill(gains, {{-7, 1}, {-6.0206, 0.5}});
    CoreArry<double> samples = arrayOf({0, -0.5, 0.001});
    half.vca__(samples);
    EXPECT_THAT(contents(samples), ElementsAre(0, testing::DoubleNear(-0.25, 1e-5), 0.001));
    EXPECT_EQ(half.dgvca(-6, -4, 1), "-6.000;-6.021;\n-5.000;-6.021;\n");
    EXPECT_EQ(half.dgvc2(1, 2, 1), "0.000;-6.021;\n");
    EXPECT_EQ(half.dgvca(1, 2, 0), "");
}

TEST(Simulator, aTimeCoversLevelsUpToItsWeight)
{
    Simulator simulator;
    simulator.fill(attacks, {{0.1, 1}, {0.2, 2}, {0.3, 3}});
    for (const auto [level, entry] : {Point{0.05, 0}, {0.1, 1}, {0.2 - 1e-12, 2}, {0.25, 2}, {5, 2}}) {
        int index;
        EXPECT_EQ(simulator.tau__(level, attacks, index), entry + 1) << level;
        EXPECT_EQ(index, entry);
    }
}

TEST(Simulator, keepsItsEntriesSortedWhenOneMoves)
{
    Simulator gainCurve;
    gainCurve.fill(gains, {{-20, 1}, {-19, 0.9}, {-18, 0.8}, {-17, 0.7}});
    gainCurve.change(gains, 1, -30);    // changes nothing: `change` ignores the lowest two gains
    gainCurve.change(gains, 3, -21);
    EXPECT_THAT(gainCurve.weights(gains), ElementsAre(-21, -21, -20, -17));
    EXPECT_THAT(gainCurve.values(gains), ElementsAre(0.8, 1, 0.9, 0.7));

    Simulator times;
    times.fill(attacks, {{0.1, 1}, {0.2, 2}, {0.2, 3}, {0.4, 4}});
    times.change(attacks, 1, 0.4);
    EXPECT_THAT(times.weights(attacks), ElementsAre(0.1, 0.2, 0.4, 0.4));
    EXPECT_THAT(times.values(attacks), ElementsAre(1, 3, 4, 2));
}

// Levels and alignment

TEST(Levels, areThePeaksOfAllBlocksButTheLast)
{
    CoreArry<double> peaks;
    CoreDysm::shrnk(arrayOf({1, -2, 0, 3, 0, 0, 0, 0, 4, 5}), peaks, 3000, 1000);
    EXPECT_THAT(contents(peaks), ElementsAre(2, 3, 4, 0));
    CoreDysm::shrnk(arrayOf({1, 2, 3}), peaks, 3000, 1000);
    EXPECT_THAT(contents(peaks), ElementsAre(0));
    CoreDysm::shrnk(arrayOf({1, 2, 3}), peaks, 0, 1000);
    EXPECT_TRUE(peaks.empty());

    const CoreArry<double> rising = arrayOf({0.01, 0.01, 0.01, 0.01, 0.1, 0.1, 1, 1});
    for (const auto [range, offset] : {Point{6, 0}, {-10, 4}, {-30, 8}})
        EXPECT_EQ(CoreDysm::soffs(rising, 1, range, 2000, 1000), offset) << range;
    EXPECT_EQ(CoreDysm::soff2(rising, rising, 1, -10, 2000, 1000), 0);
    EXPECT_EQ(CoreDysm::soffs(rising, 1, 6, 0, 1000), 0);
}

TEST(Levels, areOnlyComparedWhereBothSignalsExist)
{
    CoreArry<double> a = arrayOf({4, 3, 2, 1});
    EXPECT_EQ(CoreDysm::bserr(a, arrayOf({1, 1}), 0, 4, 0), 3);
    EXPECT_EQ(CoreDysm::bserr(a, arrayOf({1, 1}), 0, 4, -2), 1);
    EXPECT_EQ(CoreDysm::bserr(a, arrayOf({9, 9, 9, 9}), 0, 4, 1), 0);
    CoreDysm::sub_i(a, arrayOf({1, 1}));
    EXPECT_THAT(contents(a), ElementsAre(3, 2, 2, 1));
    EXPECT_EQ(CoreDysm::getgn(a, 1, 99), 2);
    EXPECT_EQ(CoreDysm::getgn(a, 2, 2), 0);
}

TEST(Alignment, movesASignalAndKeepsItsLength)
{
    const std::vector<double> signal{1, 2, 3, 4, 5};
    const std::pair<int, std::vector<double>> cases[] = {{0, signal},
                                                         {-2, {3, 4, 5, 0, 0}},
                                                         {2, {0, 0, 1, 2, 3}},
                                                         {5, {0, 0, 0, 0, 0}},
                                                         {-99, {0, 0, 0, 0, 0}}};
    for (const auto& [later, expected] : cases)
        EXPECT_EQ(contents(moved(signal, later)), expected) << later;
}

TEST(Alignment, estimatesALagFromTheSpectra)
{
    const Simulator simulator;
    const auto impulse = [](int place) {
        CoreArry<double> signal(12);
        signal[place] = 1;
        return signal;
    };
    EXPECT_EQ(simulator.offst({}, impulse(0), 0), -2);
    EXPECT_EQ(simulator.offst(impulse(0), impulse(5), 0), 3);
    EXPECT_EQ(simulator.offst(impulse(0), impulse(5), 12), 8) << "nothing to compare";
}

TEST(Alignment, findsTheSignalInARecording)
{
    const Simulator simulator;
    const Samples signal = noise(1, 1000);
    for (const int later : {0, 1, 250, -250})
        for (const double gain : {1, -1}) {
            CoreArry<double> recording = moved(signal, later);
            CoreDysm::setgn(recording, gain);
            const CoreDysm::Place place = simulator.find(recording, arrayOf(signal), 250);
            EXPECT_EQ(place.delay, later);
            EXPECT_EQ(place.inverted, gain < 0);
        }
    EXPECT_NE(simulator.find(moved(signal, 251), arrayOf(signal), 250).delay, 251);
    EXPECT_EQ(simulator.find(CoreArry<double>(), arrayOf(signal), 250).delay, 0);
}

// A recorded tone can match the signal better when it is shifted by some periods, above all if a compressor
// has made the end of the burst quiet. An inverted tone always matches better when it is shifted by half a
// period. The alignment must still find the real delay.
TEST(Alignment, findsAToneByItsBursts)
{
    struct Device {
        double latency = 0, gain = 1, decay = 0, hiss = 0, phase = 0;
    };
    const Simulator simulator;
    const Samples hiss = noise(1, 3000);
    for (const double period : {11.025, 12.0, 24.0}) {
        const auto burst = [&](const Device& device) {
            const double begin = 500 + device.latency;
            Samples tone(3000);
            for (int i = 0; i < 3000; ++i) {
                const double time = i - begin;
                tone[i] = device.hiss * hiss[i];
                if (time >= 0 && time < 2000)
                    tone[i] += device.gain * std::exp(-device.decay * time) *
                               std::sin(2 * CoreButl::dCpi * time / period + device.phase);
            }
            return arrayOf(tone);
        };
        for (Device device : {
                 Device{.latency = 40},
                 {.latency = 40.37, .decay = 0.003},
                 {.latency = -200.5, .gain = 0.2, .hiss = 0.02},
                 {.latency = 0.8, .decay = 0.001, .hiss = 0.05, .phase = 0.5},
             })
            for (const int sign : {1, -1}) {
                device.gain *= sign;
                const CoreDysm::Place place = simulator.find(burst(device), burst({}), 250, period);
                EXPECT_NEAR(place.delay, device.latency, 1 + device.phase / (2 * CoreButl::dCpi) * period)
                    << period;
                EXPECT_EQ(place.inverted, device.gain < 0) << period << " " << device.latency;
            }
    }
}

TEST(Alignment, alignsPeaksInTimeAndLevel)
{
    const std::vector<double> target{0, 0, 4, 2, 1, 0, 0, 0, 0, 0};
    CoreAnsx log;
    CoreArry<double> late = arrayOf({0, 0, 0, 0, 0, 2, 1, 0.5, 0, 0});
    CoreDysm::bsync(arrayOf(target), late, 0, 10, 10, log);
    EXPECT_EQ(contents(late), target);
    EXPECT_EQ(log, "AJUST GAIN DEDIDIRUVU: 6.0206\n");

    CoreArry<double> silence(10);
    log = "";
    CoreDysm::bsync(arrayOf(target), silence, 0, 10, 0, log);
    EXPECT_EQ(contents(silence), std::vector<double>(10));
    EXPECT_EQ(log, "AJUST GAIN DEDIDIRUVU: 0\n");
}

// Playing

TEST(Simulator, playsASignalThroughItsModel)
{
    // Time constant in seconds: at 1 kHz, each sample halves the distance to the input.
    constexpr double half = 0.0014426950408889634;
    Simulator simulator;
    simulator.fill(attacks, {{1, half}});
    simulator.fill(releases, {{1, half}});
    for (int i = 0; i < 8; ++i)
        simulator.fill(gains, {{i - 7.0, 1 - 0.1 * i}});

    CoreArry<double> x = arrayOf({1, 1, 1, 1, 0.25, 0.25, 0.25, 0.25});
    simulator.simlt(1000, 0, 0, x, 0, false);
    const double expected[] = {1, 0.902060, 0.549877, 0.415984, 0.089014, 0.188198, 0.25, 0.25};
    for (int i = 0; i < 8; ++i)
        EXPECT_NEAR(x[i], expected[i], 1e-6) << i;

    CoreArry<double> single = arrayOf({0.5});
    simulator.simlt(1000, 0, 0, single, 0, false);
    EXPECT_EQ(single[0], 0.5);
    EXPECT_EQ(simulator.hints[attacks].size(), 0u);

    CoreArry<double> untouched = arrayOf({1, 1, 1});
    Simulator().simlt(1000, 0, 0, untouched, 0, false);
    EXPECT_THAT(contents(untouched), ElementsAre(1, 1, 1));
}

// The signal rises, falls and rises again. An entry applies to a band of levels. For attacks, it applies from
// when the level first enters the band, for releases from when the level last enters it.
TEST(Simulator, marksWhereEntriesApply)
{
    Simulator simulator;
    simulator.fill(attacks, {{0.5, 0.01}, {1, 0.02}});
    simulator.fill(releases, {{0.5, 0.01}, {1, 0.02}});
    simulator.fill(gains, {{0, 1}});

    CoreArry<double> x(400);
    std::fill_n(x.begin() + 10, 100, 1.0);
    std::fill_n(x.begin() + 300, 100, 1.0);
    simulator.simlt(1000, 0, 0, x, 0, false);

    // The level exceeds 0.5 after 7 samples, and the follower shows this after one more sample.
    const int rise = 8;
    const int fall = 2 + static_cast<int>(20 * std::log(2.0));
    EXPECT_EQ(simulator.spans(attacks)[0], std::pair(10, 10 + rise - 1));
    EXPECT_EQ(simulator.spans(attacks)[1].first, 10 + rise);
    EXPECT_EQ(simulator.spans(releases)[1].first, 300 + rise);
    EXPECT_NEAR(simulator.spans(releases)[0].first, 110 + fall, 1);
    EXPECT_EQ(simulator.spans(releases)[0].second, 300 + rise - 1);
}

// Hints

TEST(Hints, takeTheirSpansFromTimes)
{
    Simulator simulator;
    simulator.hints[attacks][2];
    CoreArry<double> times = arrayOf({0, 1, 2});
    EXPECT_TRUE(simulator.hntms(&times, 100, attacks, simulator.log));
    EXPECT_THAT(contents(times), ElementsAre(0, 1, 1.5, 2));
    EXPECT_THAT(simulator.spans(attacks),
                ElementsAre(std::pair(150, 200), std::pair(100, 150), std::pair(0, 100)));
    EXPECT_THAT(simulator.log.str(),
                HasSubstr("HINTMARKER start\nV INDEX:0 TARGETVALUE:0 (-192.64)  PER(0 - 0) "
                          " TAU(150 - 200)  (1.5 - 2) \nV INDEX:1"));

    CoreArry<double> response(201);
    for (int i = 0; i < 201; ++i)
        response[i] = i / 200.0;
    EXPECT_TRUE(simulator.hintm(attacks, response, 100, 210000, simulator.log, false));
    const Point expected[] = {{199, 0.99}, {149, 0.74}, {99, 0.49}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(simulator.hints[attacks][i].tauend, expected[i].weight);
        EXPECT_NEAR(simulator.hints[attacks][i].targetvalue, expected[i].value, 1e-12);
    }
    simulator.hints[attacks][0].tauend = 202;
    EXPECT_FALSE(simulator.hintm(attacks, response, 100, 210000, simulator.log, false));
}

TEST(Hints, stopInsertingTimesWhenNoIntervalCanBeHalved)
{
    for (const std::vector<double>& given : {std::vector<double>{}, {-1}, {-2, -1}}) {
        Simulator simulator;
        simulator.hints[releases][2];
        CoreArry<double> times = arrayOf(given);
        EXPECT_TRUE(simulator.hntms(&times, 100, releases, simulator.log));
        EXPECT_EQ(times.size(), given.size() + 1);
    }
    Simulator simulator;
    EXPECT_FALSE(simulator.hntms(nullptr, 100, releases, simulator.log));
    EXPECT_EQ(simulator.log, "");
}

TEST(Hints, stretchInTheOrderInWhichTheyPlay)
{
    Simulator simulator;
    simulator.mark(attacks, 0, 0, 10);
    simulator.mark(attacks, 1, 11, 21);
    simulator.hntsz(attacks, 1.5);
    EXPECT_THAT(simulator.spans(attacks), ElementsAre(std::pair(0, 15), std::pair(16, 31)));

    simulator.mark(releases, 0, 30, 40);
    simulator.mark(releases, 1, 11, 20);
    simulator.mark(releases, 2, 0, 10);
    simulator.hntsz(releases, 1.5);
    EXPECT_THAT(simulator.spans(releases),
                ElementsAre(std::pair(39, 52), std::pair(16, 29), std::pair(0, 15)));
}

TEST(Hints, stayWithTheirEntriesWhenUnreachedOnesMoveToTheBottom)
{
    for (const bool search : {false, true}) {
        Simulator simulator;
        std::vector<double> kept;
        for (int i = 0; i < 10; ++i) {
            simulator.fill(releases, {{0.1 * (i + 1), i * 1.0}});
            if (i < 9) {    // marks all entries but the top one, which was never reached
                simulator.mark(releases, i, 100 * (8 - i), 100 * (9 - i) - 1);
                kept.push_back(0.1 * (i + 1));
            }
        }
        CoreArry<double> response(4000);
        for (int i = 0; i < 4000; ++i)
            response[i] = 0.2 + 0.0002 * i;
        simulator.hntm2(releases, response, 1000, 0.01, 10000, simulator.log, 200, 0.1, search, search);

        std::vector<double> weights = simulator.weights(releases);
        EXPECT_NEAR(weights.front(), search ? -1 : 0, 1e-12) << "sinks once, and once in the last trial";
        weights.erase(weights.begin());
        EXPECT_EQ(weights, kept);
        for (int i = 0; i < 9; ++i) {
            const auto& hint = simulator.hints[releases][i];
            EXPECT_TRUE(hint.valid);
            EXPECT_EQ(simulator.lists[releases][hint.index]->csv, i);
        }
    }
}

TEST(Hints, anAttackGetsTargetsThatFollowItsResponse)
{
    Simulator simulator;
    for (int i = 0; i < 4; ++i) {
        simulator.fill(attacks, {{0.2 * (i + 1), 1}});
        simulator.mark(attacks, i, 20 + 200 * i, 219 + 200 * i);
    }
    CoreArry<double> response(2000);    // the response falls by 40 dB, then stays there
    for (int i = 0; i < 2000; ++i)
        response[i] = std::pow(10, -std::min(i, 1600) / 800.0);
    simulator.hntm2(attacks, response, 1000, 0.1, 10000, simulator.log, 200, 0.1, true, true);

    EXPECT_THAT(simulator.values(attacks), ElementsAre(1, 1, 1, -1)) << "the top one is never fitted";
    double last = 1;
    for (int i = 0; i < 4; ++i) {
        const auto& hint = simulator.hints[attacks][i];
        EXPECT_LT(hint.targetvalue, last);
        EXPECT_NEAR(hint.targetvalue, response[hint.perstart], 1e-9);
        last = hint.targetvalue;
    }
}

// Fitting

// The device has one time constant for all levels. A fit has to find it, though the model starts with triple
// that value.
TEST(Fitting, findsTheTimesOfADevice)
{
    constexpr int rate = 1000;
    constexpr double time = 0.5;
    for (const auto rt : {attacks, releases}) {
        const auto fill = [&](Simulator& simulator, double wrong) {
            for (int i = 1; i <= 5; ++i) {
                simulator.fill(attacks, {{0.2 * i, (rt == attacks ? wrong : 0.02) * (1 + 1e-6 * i)}});
                simulator.fill(releases, {{0.2 * i, (rt == releases ? wrong : 0.02) * (1 + 1e-6 * i)}});
            }
            for (int i = 0; i <= 40; ++i)
                simulator.fill(gains, {{i - 40.0, 1 - i / 50.0}});
        };
        std::vector<double> signal(6000, 1.0);
        if (rt == releases)
            std::fill(signal.begin() + 1000, signal.end(), 0.1);

        Simulator device, model;
        fill(device, time);
        fill(model, time * 3);
        CoreArry<double> response = arrayOf(signal);
        device.simlt(rate, 0, 0, response, 0, false);
        for (unsigned i = 0; i < device.hints[rt].size(); ++i)
            model.hints[rt][i] = device.hints[rt][i];
        model.hintm(rt, response, rate, 10000, model.log, false);

        CoreArry<double> x = arrayOf(signal);
        EXPECT_TRUE(model.umtch(rt, rate, 0, 0, x, 0, false, model.log, 1e-7, 200));
        EXPECT_THAT(model.log.str(), HasSubstr(" - !VALID: "));
        const std::vector<double> times = model.values(rt);
        for (int i = 1; i < 4; ++i)
            EXPECT_NEAR(times[i], time, 0.05 * time) << i << "\n" << model.log.c_str();
    }
}

TEST(Fitting, leavesAModelAloneThatItCannotFit)
{
    for (const int type : {0, 40})
        // The hint ends before the signal begins, within the signal, or after it.
        for (const int end : {0, 50, 1000}) {
            Simulator simulator;
            simulator.fill(attacks, {{1, 0.01}});
            simulator.fill(releases, {{1, 0.01}});
            simulator.fill(gains, {{0, 1}});
            simulator.mark(attacks, 0, 0, end);
            simulator.hints[attacks][0].targetvalue = 9;    // no time reaches this target

            CoreArry<double> x(100);
            std::fill_n(x.begin() + 10, 90, 1.0);
            EXPECT_FALSE(simulator.umtch(attacks, 1000, 0, 0, x, type, false, simulator.log, 1e-7, 20));
            EXPECT_THAT(simulator.values(attacks), ElementsAre(0.01));
            const char* reason = type == 40 ? "Type 40 has no times" : end == 0 ? " ITEM:" : " - ERROR: ";
            EXPECT_EQ(simulator.log.AnsiPos(reason), 1) << simulator.log.c_str();
        }
}
