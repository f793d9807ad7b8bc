#pragma once

#include "CoreArpl.h"

#include <algorithm>

// The output that a stream has computed but not played: results are longer than the blocks that caused them,
// and add up with the tails of those before.
class CoreFrty {
public:
    CoreFrty(const CoreSptr<CorePool>& pool, int longestResult)
    {
        buffer.init_(pool, CorePool::doubles, longestResult, "BUFR");
    }

    void prcss(const double* result, int count)    // its first sample is the next that is played
    {
        const int tail = end - next;
        for (int i = 0; i < std::min(tail, count); ++i)
            buffer[i] = buffer[next + i] + result[i];
        if (count > tail)
            std::copy(result + tail, result + count, buffer.begin() + tail);
        else
            std::copy(buffer.begin() + next + count, buffer.begin() + end, buffer.begin() + count);
        next = 0;
        end = std::max(tail, count);
    }
    void copy_(double* output, int count)    // plays: adds the next samples to the output
    {
        const int sounding = std::min(count, end - next);
        for (int i = 0; i < sounding; ++i)
            output[i] += buffer[next + i];
        next += sounding;
    }
    void clear() { next = end = 0; }

private:
    CoreArpl<double> buffer;
    int next = 0;
    int end = 0;
};
