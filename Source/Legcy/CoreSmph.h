#pragma once

#include "LockOrder.h"

#include <atomic>
#include <chrono>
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

    // The standard names. The thread that locks must also unlock, as the thread sanitizer checks in which
    // order each thread takes its locks. Use the operations above if another thread releases the lock.
    void lock()
    {
        LockOrder::taking(this, LockOrder::alone, [this] { return locks(), true; });
    }
    bool try_lock()
    {
        return LockOrder::taking(this, LockOrder::ifFree, [this] { return locka(); });
    }
    bool try_lock_for(std::chrono::milliseconds time)
    {
        return LockOrder::taking(this, LockOrder::ifFree,
                                 [&] { return locks(static_cast<int>(time.count())); });
    }
    void unlock()
    {
        LockOrder::releasing(this, LockOrder::alone, [this] { relse(); });
    }
#ifdef __SANITIZE_THREAD__
    ~CoreSmph()
    {
        __tsan_mutex_destroy(this, 0);
    }
#endif

private:
    bool sleepUntilTaken(const timespec* deadline);

    std::atomic<uint32_t> state;    // free permits; the highest bit is set if threads may be waiting
};
