#pragma once

#include "CoreArpl.h"
#include "CoreButl.h"
#include "FftInterface.h"

#include <algorithm>

// A ring of output that streams (CoreFrts) have computed, but that hasn't been played yet. Results overlap
// and are added up, as each is longer than the block of input that caused it. Times are in samples since the
// start, like CoreFrts::time.
class CoreFrty {
public:
    // Allocates the ring. `furthest` is the greatest distance from now to the end of a result, in samples.
    void init_(const CoreSptr<CorePool>& pool, long furthest)
    {
        ring.init_(pool, CorePool::doubles, CoreButl::getp2(furthest), "BUFR");
    }

    void prcss(long time, const double* result, int count)    // adds a result that begins at `time`
    {
        end = std::max(end, time + count);
        eachPart(time, count, [&](double* sums, int done, int part) { aafi_(result + done, sums, part); });
    }
    void play(double* sum, int count)    // adds the next samples to `sum`, and removes them from the ring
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
    // Calls `work` with the samples of the ring from `time` on: once, or twice if they wrap around the ring's
    // end.
    template <class Work>
    void eachPart(long time, int count, Work work)
    {
        const int place = static_cast<int>(time % ring.size()), first = std::min(count, ring.size() - place);
        work(&ring[place], 0, first);
        if (first < count)
            work(&ring[0], first, count - first);
    }

    CoreArpl<double> ring;
    long now = 0;
    long end = 0;    // the ring is silent from this time on
};
