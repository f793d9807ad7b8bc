#pragma once

#include <time.h>

// The moment so many milliseconds from now, on the clock that nobody sets.
inline timespec monotonicDeadline(int milliseconds)
{
    timespec moment;
    clock_gettime(CLOCK_MONOTONIC, &moment);
    moment.tv_sec += milliseconds / 1000;
    moment.tv_nsec += milliseconds % 1000 * 1'000'000L;
    if (moment.tv_nsec >= 1'000'000'000) {
        moment.tv_nsec -= 1'000'000'000;
        moment.tv_sec += 1;
    }
    return moment;
}

// For durations: the time on that clock.
inline double steadySeconds()
{
    timespec moment;
    clock_gettime(CLOCK_MONOTONIC, &moment);
    return static_cast<double>(moment.tv_sec) + static_cast<double>(moment.tv_nsec) * 1e-9;
}
