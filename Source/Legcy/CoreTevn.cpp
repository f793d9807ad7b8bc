/*
 * Pairs a flag with a semaphore: only a SetEvent that finds the flag clear posts, and WaitFor
 * takes the post before it clears the flag.
 */
#include "CoreTevn.h"

#include "Clock.h"

#include <algorithm>
#include <errno.h>

CoreTevn::CoreTevn()
{
    sem_init(&wakeups, 0, 0);
}

CoreTevn::~CoreTevn()
{
    sem_destroy(&wakeups);
}

void CoreTevn::SetEvent()
{
    if (!set.exchange(true))
        sem_post(&wakeups);
}

void CoreTevn::ResetEvent()
{
    WaitFor(0);
}

int CoreTevn::WaitFor(int milliseconds)
{
    // The deadline is a fixed point in time, so retries after a signal don't prolong the wait.
    const timespec deadline = monotonicDeadline(std::max(milliseconds, 0));
    int result;
    do
        result = sem_clockwait(&wakeups, CLOCK_MONOTONIC, &deadline);
    while (result != 0 && errno == EINTR);
    if (result != 0)
        return 0;
    set.exchange(false);    // resets the event; until here, further calls of SetEvent had no effect
    return iCwrsignaled;
}
