#pragma once

#include <atomic>

// The products that a block still needs, by partition. A helper's thread may take some of them; only then do
// they cost atomic steps, of which each waits until the last product has reached the caches.
class OpenProducts {
public:
    OpenProducts(int end, bool hasHelper) : end(end), hasHelper(hasHelper), next(end), done(end) {}

    void open(int first)    // from here on the helper may take them
    {
        done.store(first, std::memory_order_relaxed);
        next.store(first, std::memory_order_release);
    }
    int coming() const { return next.load(std::memory_order_relaxed); }    // `end` or more: none is left
    int take() { return increase(next); }                                  // likewise
    void finish()                                                          // what was taken
    {
        increase(done);
        if (hasHelper)
            done.notify_one();
    }
    void wait() const    // until all are done
    {
        for (int finished = done; finished < end; finished = done)
            done.wait(finished);
    }

private:
    int increase(std::atomic<int>& count) const
    {
        if (hasHelper)
            return count++;
        const int before = count.load(std::memory_order_relaxed);
        count.store(before + 1, std::memory_order_relaxed);
        return before;
    }

    const int end;
    const bool hasHelper;
    std::atomic<int> next, done;
};
