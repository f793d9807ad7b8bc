#pragma once

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>
#include <time.h>
#include <vector>

// Of this thread: what other programs take doesn't count.
inline double processorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Makes the calls of an audio host, one whenever its block has lasted: meanwhile the caches go cold. Reports
// the share of that time that the mean and the worst call take, in per cent. Which call is the heaviest
// repeats after `cycle` frames; the best time of each leaves out what the machine did besides.
template <class Call>
void reportCalls(benchmark::State& state, long frames, double rate, long cycle, Call call)
{
    const double duration = static_cast<double>(frames) / rate;
    std::vector<double> calls(cycle / frames, 1.0);
    auto next = std::chrono::steady_clock::now();
    for (auto _ : state)
        for (double& best : calls) {
            next = std::max(next + std::chrono::nanoseconds(static_cast<long>(duration * 1e9)),
                            std::chrono::steady_clock::now());
            std::this_thread::sleep_until(next);
            const double before = processorTime();
            call();
            best = std::min(best, processorTime() - before);
        }
    double sum = 0;
    for (const double time : calls)
        sum += time;
    state.counters["percent"] = 100 * sum / (duration * static_cast<double>(calls.size()));
    state.counters["worstPercent"] = 100 * std::ranges::max(calls) / duration;
}
