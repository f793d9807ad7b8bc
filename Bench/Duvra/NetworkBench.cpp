#include "WaveNet.h"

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

// A network of 16 channels with 3 taps and dilations up to 512, gated, on a second of sound at 48 kHz; and
// Eigen's product of two large matrices, on the same core in the same minute. Only the network's own matrix
// products count as its work. Its target is half of Eigen's rate.
void networkBesideOneLargeProduct(benchmark::State& state)
{
    constexpr int rate = 48000, channels = 16, taps = 3, size = 768;
    const std::vector<int> dilations{1, 2, 4, 8, 16, 32, 64, 128, 256, 512};
    WaveNet network({.inputChannels = 1,
                     .outputChannels = 1,
                     .residualChannels = channels,
                     .filterWidth = taps,
                     .activation = "gated",
                     .dilations = dilations});
    const Eigen::ArrayXf weights = 0.2f * Eigen::ArrayXf::Random(taps * channels * 2 * channels);
    for (int layer = -1; layer <= static_cast<int>(dilations.size()); ++layer)
        for (const char* name : {"W_conv", "b_conv", "W_out", "b_out"})
            network.setWeight(layer, {weights.data(), static_cast<std::size_t>(weights.size())}, name);
    const Eigen::ArrayXf sound = Eigen::ArrayXf::Random(rate);
    Eigen::ArrayXf output(rate);

    const Eigen::MatrixXf left = Eigen::MatrixXf::Random(size, size),
                          right = Eigen::MatrixXf::Random(size, size);
    Eigen::MatrixXf product(size, size);

    double networkSeconds = 0, productSeconds = 0;
    for (auto _ : state) {
        networkSeconds += seconds([&] {
            constexpr int blockFrames = 480;
            for (int start = 0; start < rate; start += blockFrames)
                network.process(&sound[start], &output[start], blockFrames);
        });
        productSeconds += seconds([&] { product.noalias() = left * right; });
        benchmark::DoNotOptimize(product.data());
        benchmark::DoNotOptimize(output.data());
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
