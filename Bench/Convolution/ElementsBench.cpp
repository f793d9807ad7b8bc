#include "CoreCnvl.h"
#include "StereoBuffer.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstring>

namespace {

constexpr long taps = 1 << 20;    // more than the caches hold

// Returns the seconds that a memory copy takes. `bytes` is the sum of the bytes read and written.
double copyTime(long bytes)
{
    std::vector<char> from(bytes / 2), to(bytes / 2, 1);
    double best = 1e9;
    for (int turn = 0; turn < 10; ++turn) {
        const auto start = std::chrono::steady_clock::now();
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::DoNotOptimize(to.data());
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

// Mixes two responses into a third, as each change of a control does.
void mixTwoElements(benchmark::State& state)
{
    const auto pool = std::make_shared<CorePool>();
    const StereoBuffer target(pool, taps), elements[] = {{pool, taps}, {pool, taps}};
    double* const left[] = {Stereo(elements[0]).left, Stereo(elements[1]).left};
    double* const right[] = {Stereo(elements[0]).right, Stereo(elements[1]).right};
    const VECTORMIXSTRUCT mix = {
        .liquid = 0.5, .lowWeight = 0.25, .highWeight = 0.25, .lowIndex = 0, .highIndex = 1};

    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        CoreCnvl::vmix1(true, false, mix, taps, target, {left, right, 2});
    const double seconds =
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / state.iterations();

    constexpr long bytes = 8 * taps * sizeof(double);    // reads six arrays and writes two
    state.counters["of_memory_copy"] = seconds / copyTime(bytes);
}
BENCHMARK(mixTwoElements)->Unit(benchmark::kMillisecond);

}
