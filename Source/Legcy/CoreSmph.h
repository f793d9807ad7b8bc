#pragma once

#include <atomic>
#include <cstdint>
#include <time.h>

// One lock for everything that is shared. Any thread may release what another took: the processor
// takes it, and its worker gives it back when the block is done. It is not recursive.
// std::lock_guard, std::unique_lock and std::scoped_lock hold it through the standard names below.
class CoreSmph {
public:
    explicit CoreSmph(int permits = 1) : state(permits) {}    // 0: closed, as a gate that a release opens
    CoreSmph(const CoreSmph&) = delete;
    CoreSmph& operator=(const CoreSmph&) = delete;

    void locks();                    // waits until it is free, then takes it
    bool locks(int milliseconds);    // the same, but gives up: false when it was not taken
    bool locka();                    // takes it only if it is free now
    void relse();                    // gives it back and wakes one waiter

    void lock() { locks(); }
    bool try_lock() { return locka(); }
    void unlock() { relse(); }

private:
    bool sleepUntilTaken(const timespec* deadline);

    std::atomic<uint32_t> state;    // free permits; the highest bit says that somebody may sleep
};
