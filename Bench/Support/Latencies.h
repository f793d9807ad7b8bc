#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

// Measures single calls, to find the longest times.
class Latencies {
public:
    void measure(auto call)
    {
        const auto start = std::chrono::steady_clock::now();
        call();
        const std::chrono::duration<float, std::micro> spent = std::chrono::steady_clock::now() - start;
        microseconds.push_back(spent.count());
    }
    void add(const Latencies& others)
    {
        microseconds.insert(microseconds.end(), others.microseconds.begin(), others.microseconds.end());
    }
    // Returns the longest time in microseconds, without the slowest calls. `butFor` is the share of all calls
    // that is left out.
    double highest(double butFor = 0.001)
    {
        const auto place = microseconds.end() - 1 - static_cast<long>(microseconds.size() * butFor);
        std::ranges::nth_element(microseconds, place);
        return *place;
    }

private:
    std::vector<float> microseconds;
};
