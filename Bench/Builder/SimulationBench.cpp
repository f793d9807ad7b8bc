#include "CoreButl.h"
#include "CoreDysm.h"
#include "Ratio.h"

#include <algorithm>
#include <cmath>

// Measures the simulation of a dynamics device on a minute of sound, with a hundred entries in each list of
// its model. Compares it to a level follower that is updated before each sample.

namespace {

constexpr int rate = 48000;

void simulation(benchmark::State& state)
{
    const auto pool = std::make_shared<CorePool>();
    CoreDysm model(pool, nullptr);
    for (int i = 0; i < 100; ++i) {
        const auto add = [&](CoreDysm::iCrawtypes list, double weight, double value) {
            CoreDysm::CoreStlc& entry =
                *model.lists[list].bnset(CoreButl::order(weight, CoreButl::dCsortscale));
            entry.weight = weight;
            entry.csv = value;
        };
        add(CoreDysm::iCrawtau1, 0.01 * (i + 1), 1e-5 + 1e-7 * i);
        add(CoreDysm::iCrawtau2, 0.01 * (i + 1), 1e-4 + 1e-6 * i);
        add(CoreDysm::iCrawvca, i - 99.0, 1 - 0.005 * i);
    }

    CoreArry<double> signal(60 * rate);
    for (int i = 0; i < std::ssize(signal); ++i)
        signal[i] = std::sin(0.13 * i) * std::sin(1e-5 * i);

    CoreArry<double> x(signal.size());
    reportRatio(
        state,
        [&] {
            std::ranges::copy(signal, x.begin());
            model.simlt(rate, 0, 0, x, 0, true);
            benchmark::DoNotOptimize(x.data());
        },
        [&] {
            CoreEnvf follower(pool);
            follower.setvl({.exponent = 0, .rate = rate, .tminattack = 480, .tminrelease = 4800});
            for (const double sample : signal) {
                follower.updte(false);
                follower.setfi(sample);
            }
            benchmark::DoNotOptimize(follower.getou());
        });
}

BENCHMARK(simulation)->Iterations(3);

}
