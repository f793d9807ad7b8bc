#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

// Times single calls, where the longest ones count.
class Latencies {
public:
    void measure(auto call)
    {
        const auto start = std::chrono::steady_clock::now();
        call();
        const std::chrono::duration<float, std::micro> spent = std::chrono::steady_clock::now() - start;
        microseconds.push_back(spent.count());
    }
    double highest()    // but for one in a thousand
    {
        const auto place = microseconds.end() - 1 - microseconds.size() / 1000;
        std::ranges::nth_element(microseconds, place);
        return *place;
    }

private:
    std::vector<float> microseconds;
};
