#include "CoreBesh.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

// Measures how many seconds of sound the limiter processes in a second, in stereo at 48 kHz and with fourfold
// oversampling. 100 seconds mean a load of 1 %.
static void limiterAtFactorFour(benchmark::State& state)
{
    constexpr int frames = 512;
    void* limiter = nullptr;
    extrbridge_hlmti(&limiter, 2, frames, 48000, 4, false);
    extrbridge_hlmtr(limiter, 0.0, 0.0, 12.0, 1.0, 0.1, 100.0, 120.0);

    std::mt19937 random;
    std::uniform_real_distribution<double> level(-1.0, 1.0);
    std::vector<double> sound(2 * frames), block(2 * frames);
    for (double& sample : sound)
        sample = level(random);

    double* channels[] = {block.data(), block.data() + frames};
    for (auto _ : state) {
        block = sound;
        extrbridge_hlmtp(limiter, channels, frames);
        benchmark::DoNotOptimize(block.data());
    }
    extrbridge_hlmtf(limiter);

    state.counters["seconds of sound"] =
        benchmark::Counter(state.iterations() * frames / 48000.0, benchmark::Counter::kIsRate);
}
BENCHMARK(limiterAtFactorFour);
