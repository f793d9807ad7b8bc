#pragma once

#include <semaphore.h>

// One lock for everything that is shared. Any thread may release what another took: the processor
// takes it, and its worker gives it back when the block is done. It is not recursive.
// std::lock_guard, std::unique_lock and std::scoped_lock hold it through the standard names below.
class CoreSmph {
public:
    explicit CoreSmph(int permits = 1);    // 0 makes it closed, as a gate that a release opens
    ~CoreSmph();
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
    sem_t permits;    // the C library's: std::counting_semaphore can lose a wake-up here
};
