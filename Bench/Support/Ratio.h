#pragma once

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <limits>

// Runs two functions in turn, and reports the best time of the first, divided by the best time of the second.
template <class Ours, class Peer>
void reportRatio(benchmark::State& state, Ours ours, Peer peer)
{
    const auto secondsOf = [](auto& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double ourBest = std::numeric_limits<double>::max();
    double peerBest = ourBest;
    for (auto _ : state) {
        ourBest = std::min(ourBest, secondsOf(ours));
        peerBest = std::min(peerBest, secondsOf(peer));
    }
    state.counters["ratio"] = ourBest / peerBest;
    state.counters["ours_us"] = ourBest * 1e6;
    state.counters["peer_us"] = peerBest * 1e6;
}
