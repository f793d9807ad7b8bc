// The default engine on a stereo response of two seconds at 48 kHz. A host's block must be done within the
// time that it lasts: the counters say which share of that the engine takes, on average and in the worst
// call. Below it stands what the same partitions cost as bare transforms and products.
#include "CoreDnrm.h"
#include "CoreKrn7.h"
#include "SimdInterface.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>
#include <time.h>

namespace {

constexpr int taps = 96000, step = 1024, longStep = 4096;
constexpr double rate = 48000;

std::vector<double> noise(int count)
{
    std::minstd_rand chance;
    std::vector<double> samples(count);
    for (double& sample : samples)
        sample = std::uniform_real_distribution(-1.0, 1.0)(chance);
    return samples;
}

// Of this thread: other programs must not count.
double processorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec + time.tv_nsec * 1e-9;
}

void play(benchmark::State& state, CoreKrn7::Made (*make)(), int framesPerResponse)
{
    const int frames = static_cast<int>(state.range(0));
    CoreFflc section;
    section.pool = std::make_shared<CorePool>();
    section.step = step;
    section.secondLength = taps;
    section.hostBlock = frames;
    section.zeroLatencyAllowed = true;
    const auto kernel = make();
    kernel->init(section);

    auto response = noise(taps), input = noise(frames), left = noise(frames), right = noise(frames);
    bool changed = true;
    CoreFfxt call;
    call.input = {input.data(), input.data()};
    call.output = {left.data(), right.data()};
    call.response = {response.data(), response.data()};
    call.frames = frames;
    call.responseChanged = &changed;

    CoreDnrm quiet;
    long done = 0;
    const auto processBlock = [&] {
        if (framesPerResponse && done % framesPerResponse < frames)
            changed = true;
        kernel->process(call);
        done += frames;
    };
    const double start = processorTime();
    for (auto _ : state)
        processBlock();
    state.counters["percentOfTime"] = 100 * (processorTime() - start) / (done / rate);

    // Which call is the heaviest repeats with the longest block. The best time of each leaves out what the
    // machine did meanwhile. It is taken apart, because the clock takes its time too.
    std::vector<double> calls(longStep / frames, 1.0);
    for (int cycle = 0; cycle < 100; ++cycle)
        for (double& best : calls) {
            const double before = processorTime();
            processBlock();
            best = std::min(best, processorTime() - before);
        }
    state.counters["percentInWorstCall"] = 100 * std::ranges::max(calls) / (frames / rate);
}

void engine20(benchmark::State& state)
{
    play(state, CoreKrn7::ls_zb, 0);
}
void engine20NewResponses(benchmark::State& state)
{
    play(state, CoreKrn7::ls_zb, 256);
}

// What the longest block needs at least, with every partition size that the engine uses.
void bareArithmetic(benchmark::State& state)
{
    struct Size {
        int samples, products;
        CoreFrtf transform;
        std::vector<double> input, response, sum;
    };
    const int smallest = static_cast<int>(state.range(0));
    std::vector<Size> sizes;
    for ([[maybe_unused]] int side : {0, 1}) {
        if (smallest < step)
            sizes.push_back({smallest, step / smallest, {}, {}, {}, {}});
        sizes.push_back({step, smallest < step ? 3 : 4, {}, {}, {}, {}});
        sizes.push_back({longStep, taps / longStep, {}, {}, {}, {}});
    }
    for (Size& size : sizes) {
        size.transform.init_(2 * size.samples);
        size.input = noise(2 * size.samples);
        size.response = size.sum = noise(2 * size.samples * size.products);
    }

    CoreDnrm quiet;
    const double start = processorTime();
    for (auto _ : state)
        for (Size& size : sizes)
            for (int block = 0; block < longStep / size.samples; ++block) {
                const int points = 2 * size.samples;
                size.transform.forward(size.input.data());
                for (int i = 0; i < size.products; ++i)
                    asmbridge_maaca(points, size.input.data(), &size.response[i * points],
                                    &size.sum[i * points]);
                size.transform.inverse(size.input.data());
            }
    state.counters["percentOfTime"] =
        100 * (processorTime() - start) / (longStep * state.iterations() / rate);
}

BENCHMARK(engine20)->Arg(32)->Arg(64)->Arg(128)->Arg(256)->Arg(512)->Arg(1024);
BENCHMARK(engine20NewResponses)->Arg(64)->Arg(256)->Arg(1024);
BENCHMARK(bareArithmetic)->Arg(64)->Arg(128)->Arg(256)->Arg(512)->Arg(1024);

}
