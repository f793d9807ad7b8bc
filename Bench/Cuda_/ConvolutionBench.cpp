#include "../../Tests/Cuda_/BridgeDrivers.h"

#include <benchmark/benchmark.h>

// Measures how many seconds of stereo sound are convolved in a second. The response lasts two seconds.
template <class Driver>
static void convolve(benchmark::State& state)
{
    constexpr long block = Convolution<Driver>::block;
    Stereo in{noise(1, block), noise(2, block)}, out = in;
    Convolution<Driver> convolution({noise(3, 96000), noise(4, 96000)});
    const bool newResponse = state.range(0);
    for (auto _ : state) {
        convolution.load |= newResponse;
        convolution.run(in, out, 0);
    }
    state.counters["secondsOfSound"] =
        benchmark::Counter(state.iterations() * block / 48000.0, benchmark::Counter::kIsRate);
}

BENCHMARK(convolve<ChannelDriver>)->ArgName("newResponse")->Arg(0)->Arg(1);
BENCHMARK(convolve<RealDriver>)->ArgName("newResponse")->Arg(0)->Arg(1);
BENCHMARK(convolve<ComplexDriver>)->ArgName("newResponse")->Arg(0)->Arg(1);
