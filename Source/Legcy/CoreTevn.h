#pragma once

#include <atomic>
#include <semaphore.h>

// An auto-reset event: SetEvent wakes one WaitFor, and has no effect if the event is still set. Without a
// waiting thread, the event stays set for the next WaitFor. SetEvent never blocks, so the audio thread may
// call it.
class CoreTevn {
public:
    static constexpr int iCwrsignaled = 1;

    CoreTevn();
    ~CoreTevn();
    CoreTevn(const CoreTevn&) = delete;
    CoreTevn& operator=(const CoreTevn&) = delete;

    void SetEvent();
    void ResetEvent();
    int WaitFor(int milliseconds);    // returns iCwrsignaled and resets the event, or 0 after a timeout

private:
    std::atomic<bool> set = false;    // true from SetEvent until WaitFor resets the event
    sem_t wakeups;                    // count of 0 or 1, as SetEvent only posts it if `set` was false
};

class CoreEvnt {
public:
    CoreTevn event;
};
