#pragma once

#include <atomic>

// Counts the products that a block of input still needs: one with each partition of the response (see
// CoreFrtn). A helper's thread may compute some of them. Without a helper, the counters avoid atomic
// increments, which would take longer.
class OpenProducts {
public:
    OpenProducts(int end, bool hasHelper) : end(end), hasHelper(hasHelper), next(end), done(end) {}

    void open(int first)    // lets all threads take products, beginning with partition `first`
    {
        done.store(first, std::memory_order_relaxed);
        next.store(first, std::memory_order_release);
    }
    // `coming` returns the next partition whose product no thread has taken; `end` or more if all are taken.
    // `take` returns the same partition, and marks its product as taken.
    int coming() const { return next.load(std::memory_order_relaxed); }
    int take() { return increase(next); }
    void finish()    // marks a taken product as done
    {
        increase(done);
        if (hasHelper)
            done.notify_one();
    }
    void wait() const    // waits until all products are done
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
