#pragma once

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>
#include <time.h>

// Returns the CPU time of this thread in seconds, which doesn't include other programs.
inline double processorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Calls `call` as an audio host does: once per block of `frames`, in real time, so that the caches go cold in
// between. Reports the CPU time of the mean and of the worst call, in per cent of the block's duration. An
// iteration is `cycle` frames long. Choose it so that all recurring work comes up in that time. The best
// iteration counts, as the machine also does other things.
template <class Call>
void reportCalls(benchmark::State& state, long frames, double rate, long cycle, Call call)
{
    const double duration = static_cast<double>(frames) / rate;
    const long calls = cycle / frames;
    double leastSum = 1e9, leastWorst = 1e9;
    auto next = std::chrono::steady_clock::now();
    for (auto _ : state) {
        double sum = 0, worst = 0;
        for (long i = 0; i < calls; ++i) {
            next = std::max(next + std::chrono::nanoseconds(static_cast<long>(duration * 1e9)),
                            std::chrono::steady_clock::now());
            std::this_thread::sleep_until(next);
            const double before = processorTime();
            call();
            const double time = processorTime() - before;
            sum += time;
            worst = std::max(worst, time);
        }
        leastSum = std::min(leastSum, sum);
        leastWorst = std::min(leastWorst, worst);
    }
    state.counters["percent"] = 100 * leastSum / (duration * static_cast<double>(calls));
    state.counters["worstPercent"] = 100 * leastWorst / duration;
}
