/*
 * Sends two blocks of fixed noise through chains of units, and through loops with the same
 * arithmetic, so that the times can be compared. `run` does this for blenders and clippers: it
 * restores the input, hands both channels to the work and reports the throughput. Function units
 * have no sound to process, so their benchmarks loop on their own and only move a control value.
 * The units share one `sources`, so a value that one benchmark writes to MIX1 is still there when
 * the next one starts.
 */
#include "CoreBfun.h"
#include "CoreFun_.h"
#include "CorePfun.h"
#include "Levels.h"

#include <array>
#include <benchmark/benchmark.h>
#include <random>

// Measures the blenders (stereo effects), clippers and function units of a program. For comparison, plain
// loops apply the same formulas. Blenders and clippers should take at most 1.5 times as long as the loops.

namespace {

constexpr int frames = 480;
using Samples = std::array<double, frames>;

// The same seed gives the same samples, so units and formulas work on identical input.
Samples noise(unsigned seed)
{
    std::minstd_rand numbers(seed);
    Samples samples;
    for (double& sample : samples)
        sample = std::uniform_real_distribution<double>(-1, 1)(numbers);
    return samples;
}

// The units overwrite their input, so each iteration starts with a new copy of the samples.
template <class Work>
void run(benchmark::State& state, Work work)
{
    const Samples left = noise(1), right = noise(2);
    Samples newLeft, newRight;
    for (auto _ : state) {
        // The copies are part of the measured time, for units and formulas alike.
        newLeft = left;
        newRight = right;
        work(newLeft, newRight);
        benchmark::DoNotOptimize(newLeft.data());
        benchmark::DoNotOptimize(newRight.data());
        benchmark::ClobberMemory();
    }
    // An item is a pair of samples, left and right.
    state.SetItemsProcessed(state.iterations() * frames);
}

const CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();

// A curve with one level per decibel: level 0 is -99 dB with response 1, and level 99 is 0 dB with
// response 1 - 0.297 = 0.703.
struct Curve100 : MeasuredLevels {
    int levels() const override { return 100; }
    double decibels(int level) const override { return level - 99; }
    double response(int level) const override { return 1 - 0.003 * level; }
};

// Blenders

const char* const blenderKeys[] = {"stereo gain", "stereo pan", "spread", "ms hold gain pad"};

void blenders(benchmark::State& state)
{
    std::vector<CoreBfun> units(16, CoreBfun(sources));
    // Each key comes four times, in the order of `blenderKeys`. The four rounds in
    // `blendersAsFormulas` match this.
    for (int i = 0; i < 16; ++i)
        units[i].setvl("0.1", "0.2", blenderKeys[i % 4]);
    run(state, [&](Samples& left, Samples& right) {
        for (CoreBfun& unit : units)
            unit.prcss(left.data(), right.data(), frames);
    });
}
BENCHMARK(blenders);

// The sources change with each block, so the coefficients glide all the time.
void blendersThatMove(benchmark::State& state)
{
    std::vector<CoreBfun> units(16, CoreBfun(sources));
    for (int i = 0; i < 16; ++i)
        units[i].setvl("MIX1", "MIX2", blenderKeys[i % 4]);
    const auto a = sources->getsc("MIX1"), b = sources->getsc("MIX2");
    run(state, [&](Samples& left, Samples& right) {
        // Each value flips between two numbers: from 0, MIX1 goes to 0.3 and then back to 0. The
        // units are updated after this and before they process the block.
        a->setvl(0.3 - a->getvl());
        b->setvl(0.5 - b->getvl());
        for (CoreBfun& unit : units) {
            unit.updte();
            unit.prcss(left.data(), right.data(), frames, frames);
        }
    });
}
BENCHMARK(blendersThatMove);

void blendersPairByPair(benchmark::State& state)
{
    std::vector<CoreBfun> units(16, CoreBfun(sources));
    for (int i = 0; i < 16; ++i)
        units[i].setvl("0.1", "0.2", blenderKeys[i % 4]);
    run(state, [&](Samples& left, Samples& right) {
        // One pair passes through the 16 units before the next pair starts. That makes 480 * 16 =
        // 7680 calls per iteration, against 16 in `blenders`.
        for (int i = 0; i < frames; ++i)
            for (CoreBfun& unit : units)
                unit.prcss(left[i], right[i]);
    });
}
BENCHMARK(blendersPairByPair);

void blendersAsFormulas(benchmark::State& state)
{
    CoreBgfn::CoreFext values[4];
    for (int i = 0; i < 4; ++i) {
        // These are the settings 0.1 and 0.2 of the units, moved from the range -1 to 1 into 0 to
        // 1: 0.5 * 0.1 + 0.5 = 0.55.
        values[i].a = 0.55;
        values[i].b = 0.6;
        DataBgfn().getgf(blenderKeys[i])->xtfun(values[i]);
    }
    const auto midSide = [](const CoreBgfn::CoreFext& v, double& left, double& right) {
        // With c1 = c2 = 1, left and right come out unchanged, as the factor 0.5 below undoes the
        // doubling by sum and difference.
        const double mid = (right + left) * v.c1, side = (left - right) * v.c2;
        left = (side + mid) * 0.5;
        right = (mid - side) * 0.5;
    };
    run(state, [&](Samples& left, Samples& right) {
        for (int i = 0; i < frames; ++i) {
            double l = left[i], r = right[i];
            for (int round = 0; round < 4; ++round) {
                l *= values[0].c1;
                r *= values[0].c2;
                // The new left waits in `panned`, because the right still needs the old left.
                const double panned = values[1].c3 * r + values[1].c1 * l;
                r = values[1].c4 * r + values[1].c2 * l;
                l = panned;
                midSide(values[2], l, r);
                midSide(values[3], l, r);
            }
            left[i] = l;
            right[i] = r;
        }
    });
}
BENCHMARK(blendersAsFormulas);

// Clippers

void clipper(benchmark::State& state, const char* key)
{
    // Declared before the unit, which gets a pointer to it, so that it is destroyed after the
    // unit.
    const Curve100 measured;
    CorePfun unit(sources);
    unit.setvl({.threshold = "-0.9",
                .range = "0",
                .a = "-0.9",
                .b = "0.2",
                .functionKey = key,
                .measured = &measured});
    if (CoreAnsx(key) == "sampled")
        unit.setsa();
    run(state, [&](Samples& left, Samples& right) {
        unit.prcss(left.data(), frames);
        unit.prcss(right.data(), frames);
    });
}
BENCHMARK_CAPTURE(clipper, sampled, "sampled");
BENCHMARK_CAPTURE(clipper, tanhmys3, "tanhmys3");

void sampledAsFormula(benchmark::State& state)
{
    const Curve100 measured;
    double from[100], slope[100], offset[100];
    from[0] = offset[0] = 0;
    slope[0] = 1;
    const auto point = [&](int i) { return gainOf(measured.decibels(i)); };
    for (int i = 1; i < 100; ++i) {
        const double before = point(i - 1) * measured.response(i - 1),
                     after = point(i) * measured.response(i);
        from[i] = point(i - 1);
        slope[i] = (after - before) / (point(i) - point(i - 1));
        offset[i] = before - slope[i] * point(i - 1);
    }
    run(state, [&](Samples& left, Samples& right) {
        for (Samples* samples : {&left, &right})
            for (double& x : *samples) {
                const double size = std::fabs(x);
                const int line = static_cast<int>(std::upper_bound(from + 1, from + 100, size) - from) - 1;
                x = std::copysign(std::fmin(size, 1) * slope[line] + offset[line], x);
            }
    });
}
BENCHMARK(sampledAsFormula);

void tanhmys3AsFormula(benchmark::State& state)
{
    // `start` and `knee` are -0.9 on the scale from 0 to 1, and `b` is 0.2 on that scale.
    const double start = 0.05, span = 0.1 - start, knee = 0.05, b = 0.6;
    const auto curve = [&](double x) {
        const double w = b * b * (x * x);
        const double u = x + b * (x * x * x) * (0.5 + w * (0.375 + 0.3125 * w));
        return u / std::sqrt(u * u + 1);
    };
    const double atKnee = curve(knee);
    run(state, [&](Samples& left, Samples& right) {
        for (Samples* samples : {&left, &right})
            for (double& x : *samples) {
                const double size = std::fabs(x);
                if (size < start)
                    continue;
                // Up to the knee, at 0.05 * 0.05 + 0.05 = 0.0525, the sample stays as it is.
                // Subtracting `atKnee` lets the curve continue there without a jump. As `curve`
                // stays below 1, the output levels off near start + span = 0.1.
                const double above = (size - start) / span;
                x = std::copysign((above < knee ? above : knee + curve(above) - atKnee) * span + start, x);
            }
    });
}
BENCHMARK(tanhmys3AsFormula);

// Function units: an iteration of each benchmark calculates 24 functions

void functionUnits(benchmark::State& state)
{
    const char* const keys[] = {"a*unipolar(b)", "ScaleDb(a,b)", "gainpad+", "sin(a+b)"};
    std::vector<CoreFun_> units;
    for (int i = 0; i < 24; ++i) {
        units.emplace_back("FUN" + CoreAnsx(i + 1), sources);
        units.back().setvl("MIX1", "0.5", keys[i % 4], false);
    }
    const auto moving = sources->getsc("MIX1");
    double value = 0;
    for (auto _ : state) {
        // Climbs in steps of 0.01 and returns to 0 once above 0.9, so that the functions of MIX1
        // get a new input in each iteration.
        moving->setvl(value = value > 0.9 ? 0 : value + 0.01);
        for (CoreFun_& unit : units)
            unit.updte();
    }
}
BENCHMARK(functionUnits);

void functionsAsFormulas(benchmark::State& state)
{
    double value = 0, b = 0.5;
    double results[4];
    for (auto _ : state) {
        value = value > 0.9 ? 0 : value + 0.01;
        for (int i = 0; i < 6; ++i) {
            // Without these two calls, the compiler could calculate one round and reuse it for the
            // other five.
            benchmark::DoNotOptimize(value);
            benchmark::DoNotOptimize(b);
            const double position = 0.5 * value + 0.5;
            results[0] = value * (0.5 * b + 0.5);
            // This is 2 * 0.75^position - 1, as 0.5 * 0.5 + 0.5 = 0.75. For value 0, position is
            // 0.5 and the result about 0.732.
            results[1] = 2 * std::pow(10, 0.05 * 20 * std::log10(0.5 * b + 0.5) * position) - 1;
            benchmark::DoNotOptimize(b);    // keeps the compiler from sharing results between functions
            const double boost = -20 * std::log10(0.5 * b + 0.5);
            // Position 0 gives -1 and position 1 gives 1. The divisor would be 0 for b = 1, which
            // the fixed 0.5 avoids.
            results[2] =
                2 * (1 - std::pow(10, 0.05 * boost * position)) / (1 - std::pow(10, 0.05 * boost)) - 1;
            results[3] = std::sin((value + b) * 3.141592653589793);
            benchmark::DoNotOptimize(results);
        }
    }
}
BENCHMARK(functionsAsFormulas);

}
