#include "CoreSmph.h"

#include "Clock.h"

#include <algorithm>
#include <errno.h>
#include <immintrin.h>
#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

CoreSmph::CoreSmph(int count)
{
    sem_init(&permits, 0, count);
}

CoreSmph::~CoreSmph()
{
    sem_destroy(&permits);
}

void CoreSmph::locks()
{
    // Most holders are gone in less time than it takes to fall asleep.
    constexpr int glances = 100;
    for (int glance = 0; glance < glances; ++glance) {
        if (locka())
            return;
        _mm_pause();
    }
    while (sem_wait(&permits) != 0 && errno == EINTR)
        ;
}

bool CoreSmph::locks(int milliseconds)
{
    if (locka())
        return true;
    const timespec deadline = monotonicDeadline(std::max(milliseconds, 0));
    int result;
    do
        result = sem_clockwait(&permits, CLOCK_MONOTONIC, &deadline);
    while (result != 0 && errno == EINTR);
#ifdef __SANITIZE_THREAD__
    __tsan_acquire(&permits);    // it doesn't know this way of waiting
#endif
    return result == 0;
}

bool CoreSmph::locka()
{
    return sem_trywait(&permits) == 0;
}

void CoreSmph::relse()
{
    sem_post(&permits);
}
