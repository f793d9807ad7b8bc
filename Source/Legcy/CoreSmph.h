#pragma once

#include <atomic>
#include <cstdint>
#include <time.h>

// The usual lock for shared data: a semaphore, by default with one permit. Unlike a mutex, it may be released
// by another thread than the one that has taken it. The lock isn't recursive. std::lock_guard,
// std::unique_lock and std::scoped_lock work with it through the standard names below.
class CoreSmph {
public:
    explicit CoreSmph(int permits = 1) : state(permits) {}    // 0 permits: locked until the first relse
    CoreSmph(const CoreSmph&) = delete;
    CoreSmph& operator=(const CoreSmph&) = delete;

    void locks();                    // takes the lock; waits until it is free
    bool locks(int milliseconds);    // waits at most `milliseconds`; returns whether it took the lock
    bool locka();                    // takes the lock if it is free now; returns whether it did
    void relse();                    // releases the lock and wakes one waiting thread

    void lock() { locks(); }
    bool try_lock() { return locka(); }
    void unlock() { relse(); }

private:
    bool sleepUntilTaken(const timespec* deadline);

    std::atomic<uint32_t> state;    // free permits; the highest bit is set if threads may be waiting
};
