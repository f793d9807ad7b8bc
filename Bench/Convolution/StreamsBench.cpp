// Measures the default convolution algorithm on a stereo response of two seconds at 48 kHz. This algorithm
// has no latency. For comparison, bareArithmetic measures only the transforms and products of the same
// partitions.
#include "CoreDnrm.h"
#include "CoreKrn7.h"
#include "HostCalls.h"
#include "SimdInterface.h"

#include <bit>
#include <random>

namespace {

constexpr int taps = 96000, longest = 8192;
constexpr double rate = 48000;

std::vector<double> noise(int count)
{
    // The generator has its default seed, so each call returns the same sequence, and a shorter
    // result equals the start of a longer one.
    std::minstd_rand chance;
    std::vector<double> samples(count);
    for (double& sample : samples)
        sample = std::uniform_real_distribution(-1.0, 1.0)(chance);
    return samples;
}

void play(benchmark::State& state, long framesPerResponse)
{
    const int frames = static_cast<int>(state.range(0));
    CoreFflc section;
    section.pool = std::make_shared<CorePool>();
    // The registrations below go up to 1024 frames per call. A larger range needs a larger
    // longestCall.
    section.longestCall = 1024;
    section.secondLength = taps;
    section.hostBlock = frames;
    section.zeroLatencyAllowed = true;
    const auto kernel = CoreKrn7::ls_zb();
    kernel->init(section);

    auto response = noise(taps), input = noise(frames), left = noise(frames), right = noise(frames);
    bool changed = true;
    CoreFfxt call;
    call.input = {input.data(), input.data()};
    call.output = {left.data(), right.data()};
    call.response = {response.data(), response.data()};
    call.frames = frames;
    call.responseChanged = &changed;

    const CoreDnrm quiet;
    long done = 0;
    reportCalls(state, frames, rate, longest, [&] {
        // The flag starts as true for the first response, and play itself never sets it back to
        // false; the kernel can, through call.responseChanged. A framesPerResponse of 0 stops the
        // evaluation before the remainder, so nothing is divided by zero. With 8192 and 64 frames,
        // the flag is raised at every 128th call.
        changed = changed || (framesPerResponse && done % framesPerResponse == 0);
        kernel->process(call);
        done += frames;
    });
}

void algorithm20(benchmark::State& state)
{
    play(state, 0);
}
void algorithm20NewResponses(benchmark::State& state)
{
    play(state, longest);
}

// Runs the transforms and products of every partition size that the algorithm uses, for `longest` samples of
// sound.
void bareArithmetic(benchmark::State& state)
{
    struct Size {
        int samples, products;
        CoreFrtf transform;
        std::vector<double> input, response, sum;
    };
    std::vector<Size> sizes;
    for ([[maybe_unused]] int side : {0, 1})
        for (int size = static_cast<int>(state.range(0)), first = 0; size <= longest; first = 2) {
            // Growth is 4, or 8 if an odd number of doublings is left, so that the sizes end
            // exactly at `longest`. From 64, seven doublings are left, which gives 64, 512, 2048,
            // 8192.
            const int growth = std::countr_zero(static_cast<unsigned>(longest / size)) % 2 ? 8 : 4;
            const int next = size == longest ? 2 * longest : growth * size;
            // A size serves the response up to twice the next size, where the next one starts with
            // its partition 2. For 32 and 128, 2 * 128 / 32 = 8 partitions cover 256 taps, and 128
            // goes on from there. The last size ends at 96000 / 8192 + 1 = 12, so it has 10
            // products.
            const int end = size == longest ? taps / size + 1 : 2 * next / size;
            sizes.push_back({size, end - first, {}, {}, {}, {}});
            size = next;
        }
    for (Size& size : sizes) {
        size.transform.init_(2 * size.samples);
        size.input = noise(2 * size.samples);
        size.response = size.sum = noise(2 * size.samples * size.products);
    }

    const CoreDnrm quiet;
    double best = 1;
    for (auto _ : state) {
        const double start = processorTime();
        for (Size& size : sizes)
            for (int block = 0; block < longest / size.samples; ++block) {
                const int points = 2 * size.samples;
                size.transform.forward(size.input.data());
                for (int i = 0; i < size.products; ++i)
                    asmbridge_maaca(points, size.input.data(), &size.response[i * points],
                                    &size.sum[i * points]);
                size.transform.inverse(size.input.data());
            }
        best = std::min(best, processorTime() - start);
    }
    // 8192 samples last 0.17 seconds at this rate, so a best pass of 1.7 ms gives about 1 percent.
    state.counters["percent"] = 100 * best / (longest / rate);
}

BENCHMARK(algorithm20)->RangeMultiplier(2)->Range(32, 1024)->Iterations(12);
BENCHMARK(algorithm20NewResponses)->RangeMultiplier(4)->Range(64, 1024)->Iterations(12);
BENCHMARK(bareArithmetic)->RangeMultiplier(2)->Range(32, 1024);

}
