#pragma once

#include <atomic>
#include <semaphore.h>

// An auto-reset event: one set wakes one wait. A set that nobody waits for is kept for the next wait.
// Setting it never blocks, so the audio thread may.
class CoreTevn {
public:
    static constexpr int iCwrsignaled = 1;

    CoreTevn();
    ~CoreTevn();
    CoreTevn(const CoreTevn&) = delete;
    CoreTevn& operator=(const CoreTevn&) = delete;

    void SetEvent();
    void ResetEvent();
    int WaitFor(int milliseconds);    // iCwrsignaled, and cleared again; 0 when the time ran out

private:
    std::atomic<bool> set = false;    // true from a set until its wait has ended
    sem_t wakeups;                    // holds 1 at most: only the set that raises the flag posts it
};

// The shared form: an event with a holder of its own.
class CoreEvnt {
public:
    CoreTevn event;
};
