#pragma once

#include <time.h>

// Returns the time on the monotonic clock that is `milliseconds` from now.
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

// Returns the time of the monotonic clock in seconds, to measure durations.
inline double steadySeconds()
{
    timespec moment;
    clock_gettime(CLOCK_MONOTONIC, &moment);
    return static_cast<double>(moment.tv_sec) + static_cast<double>(moment.tv_nsec) * 1e-9;
}
