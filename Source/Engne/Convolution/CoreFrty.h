#pragma once

#include "CoreArpl.h"
#include "CoreButl.h"
#include "FftInterface.h"

#include <algorithm>

// The output that streams have computed but not played, as a ring. Results are longer than the blocks that
// caused them, and add up. Times are samples since the start, which the streams count as well.
class CoreFrty {
public:
    void init_(const CoreSptr<CorePool>& pool, long furthest)    // how far ahead a result can end
    {
        ring.init_(pool, CorePool::doubles, CoreButl::getp2(furthest), "BUFR");
    }

    void prcss(long time, const double* result, int count)    // adds what begins then
    {
        end = std::max(end, time + count);
        eachPart(time, count, [&](double* sums, int done, int part) { aafi_(result + done, sums, part); });
    }
    void play(double* sum, int count)    // adds the next samples
    {
        if (now < end)
            eachPart(now, count, [&](double* results, int done, int part) {
                aafi_(results, sum + done, part);
                std::fill_n(results, part, 0.0);
            });
        now += count;
    }
    bool isSilent() const { return now >= end; }
    void clear()
    {
        if (now < end)
            eachPart(now, static_cast<int>(end - now),
                     [](double* sums, int, int part) { std::fill_n(sums, part, 0.0); });
        end = now;
    }

private:
    template <class Work>
    void eachPart(long time, int count, Work work)    // one, or two around the ring's end
    {
        const int place = static_cast<int>(time % ring.size()), first = std::min(count, ring.size() - place);
        work(&ring[place], 0, first);
        if (first < count)
            work(&ring[0], first, count - first);
    }

    CoreArpl<double> ring;
    long now = 0;
    long end = 0;    // from here on it is silent
};
