/*
 * Each benchmark pairs a CoreEnvf type number with a struct that has an add(sample) method.
 * follow() feeds one shared signal to the followers and then to the plain formulas, and takes the
 * best of five passes for each side. Levels live on from pass to pass. The attack and release
 * lengths and the smoothing stand both in the formulas and in the settings for setvl, so both
 * places must change together.
 */
#include "CoreEnvf.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <cmath>
#include <vector>
#include <zita-resampler/resampler.h>

// Compares eight level followers to plain loops with the same formulas. The followers receive each sample,
// and are updated every `period` samples. Reports the nanoseconds per sample, and the ratio to the plain
// loops.

namespace {

constexpr int rate = 48000;
constexpr int period = 480;
constexpr int followerCount = 8;

const std::vector<double> signal = [] {
    std::vector<double> samples(rate);
    unsigned noise = 1;
    for (int i = 0; i < rate; ++i) {
        // The unsigned product wraps at 2^32, which serves as the generator's modulus. The noise
        // is the same in each run and adds at most 0.1 on either side of the sine.
        noise = noise * 1664525 + 1013904223;
        samples[i] = 0.3 * std::sin(0.13 * i) + 0.2 * (noise / 4294967296.0 - 0.5);
    }
    return samples;
}();

double mixed(double sample)
{
    return sample * 0.5 + sample * 0.5;
}

void approach(double& level, double input, double attack, double release)
{
    // Keeps a fraction of the distance to the input. With attack = exp(-1 / 240), about 0.9958, a
    // step from 0 to 1 lifts the level to 0.0042 after one sample and to 0.63 after 240.
    level = (level - input) * (input > level ? attack : release) + input;
}

const double attack = std::exp(-1 / 240.0);
const double release = std::exp(-1 / 2400.0);

struct Average {
    double level = 0;
    void add(double sample) { approach(level, std::abs(sample), attack, release); }
};

struct SixAverages {
    double levels[6] = {};
    void add(double sample)
    {
        double input = sample * sample;
        for (double& level : levels) {
            approach(level, input, attack, release);
            input = level;
        }
    }
};

struct SoftPeak {
    double level = 0;
    void add(double sample)
    {
        constexpr double k = 0.01;
        const double input = std::sqrt(k * k + sample * sample) - k;
        // A maximum without a branch: it equals both values if they are the same, and tends to the
        // larger one minus k / 2 if they are far apart. The level first moves toward it with the
        // attack, then toward the matching minimum, computed from the new level, with the release.
        const double highest = (input + level - k + std::sqrt(k * k + (input - level) * (input - level))) / 2;
        level = (level - highest) * attack + highest;
        const double lowest = (input + level + k - std::sqrt(k * k + (input - level) * (input - level))) / 2;
        level = (level - lowest) * release + lowest;
    }
};

struct Oversampled {
    Resampler resampler;
    float levels[2] = {};
    std::vector<float> block, output;

    Oversampled() : output(4 * period) { resampler.setup(rate, 4 * rate, 1, 24, 1.0); }
    void add(double sample)
    {
        block.push_back(static_cast<float>(sample));
        if (block.size() < period)
            return;
        // process() advances these pointers and uses up the counts, so all four are set again for
        // each block.
        resampler.inp_data = block.data();
        resampler.out_data = output.data();
        resampler.inp_count = period;
        resampler.out_count = 4 * period;
        resampler.process();
        for (int i = 0; i < 4 * period; ++i) {
            const float speeds[] = {1000.0f / rate, 4300.0f / rate};
            for (int k = 0; k < 2; ++k) {
                // Four outputs come from one input sample, so the decay is applied once per input
                // sample, while the rise is checked for each output.
                if (i % 4 == 0)
                    levels[k] *= 1 - 1.75f / rate;
                if (std::abs(output[i]) > levels[k])
                    levels[k] += (std::abs(output[i]) - levels[k]) * speeds[k];
            }
        }
        block.clear();
    }
};

template <class Run>
double nanosecondsForEachSample(Run run)
{
    double best = 1e9;
    for (int turn = 0; turn < 5; ++turn) {
        const auto start = std::chrono::steady_clock::now();
        run();
        best = std::min(
            best, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count());
    }
    // Divides by the samples only, so the result covers all eight followers or formulas together.
    return best / signal.size();
}

template <class Formula, int type>
void follow(benchmark::State& state)
{
    std::vector<CoreEnvf> followers(followerCount, CoreEnvf(std::make_shared<CorePool>()));
    for (CoreEnvf& follower : followers)
        follower.setvl(
            {.exponent = type, .rate = rate, .tminattack = 240, .tminrelease = 2400, .smooth = 0.01});
    std::vector<Formula> formulas(followerCount);

    for (auto _ : state) {
        const double followed = nanosecondsForEachSample([&] {
            int untilUpdate = period;
            for (const double sample : signal) {
                for (CoreEnvf& follower : followers)
                    follower.setsi(sample, sample, 0, 0, false);
                if (--untilUpdate == 0) {
                    for (CoreEnvf& follower : followers)
                        follower.updte(false);
                    untilUpdate = period;
                }
            }
        });
        const double plain = nanosecondsForEachSample([&] {
            for (Formula& formula : formulas)
                for (const double sample : signal)
                    formula.add(mixed(sample));
            benchmark::DoNotOptimize(formulas.data());
        });
        state.counters["ns_per_sample"] = followed;
        state.counters["of_plain_loop"] = followed / plain;
    }
}

BENCHMARK(follow<Average, 0>)->Iterations(1);
BENCHMARK(follow<SixAverages, 19>)->Iterations(1);
BENCHMARK(follow<SoftPeak, 37>)->Iterations(1);
BENCHMARK(follow<Oversampled, 39>)->Iterations(1);

}
