#pragma once

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>
#include <time.h>

// Returns the CPU time of the calling thread in seconds.
inline double processorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Calls `call` in real time, once per block of `frames`, as an audio host does. An iteration lasts `cycle`
// frames, which must be long enough for all work that recurs. Reports the mean and the longest CPU time of a
// call, in per cent of the block's duration. Each is from its best iteration, to leave out delays by other
// processes.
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
