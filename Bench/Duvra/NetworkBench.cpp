#include "../../Tests/Duvra/Instance.h"
#include "../../Tests/Duvra/TestModel.h"

#include <Eigen/Core>
#include <benchmark/benchmark.h>
#include <chrono>

namespace {

double seconds(auto work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Compares the speed of a network to the speed at which Eigen, built for this machine, multiplies two large
// matrices. The network is gated, has 16 channels, 3 taps and dilations up to 512, and processes a second of
// sound at 48 kHz. Only its matrix products are counted. The network should reach half of Eigen's speed.
void networkBesideOneLargeProduct(benchmark::State& state)
{
    constexpr int rate = 48000, channels = 16, taps = 3, size = 768;
    const std::vector<int> dilations{1, 2, 4, 8, 16, 32, 64, 128, 256, 512};
    Instance network(TestModel(channels, taps, "gated", dilations).json(), {});
    const std::vector<double> sound(rate, 0.1);

    const Eigen::MatrixXf left = Eigen::MatrixXf::Random(size, size),
                          right = Eigen::MatrixXf::Random(size, size);
    Eigen::MatrixXf product(size, size);

    double networkSeconds = 0, productSeconds = 0;
    for (auto _ : state) {
        networkSeconds += seconds([&] { benchmark::DoNotOptimize(network.run(sound, 480)); });
        productSeconds += seconds([&] { product.noalias() = left * right; });
        benchmark::DoNotOptimize(product.data());
    }

    const double layerWork = taps * channels * 2 * channels + channels * channels;
    const double networkWork = rate * (dilations.size() * (layerWork + channels) + channels);
    const double productWork = std::pow(size, 3);
    state.counters["of Eigen's rate"] = networkWork / networkSeconds / (productWork / productSeconds);
    state.counters["times real time"] = state.iterations() / networkSeconds;
    state.counters["GFLOP/s"] = 2e-9 * networkWork * state.iterations() / networkSeconds;
}
BENCHMARK(networkBesideOneLargeProduct)->Unit(benchmark::kMillisecond)->MinTime(2);

}
