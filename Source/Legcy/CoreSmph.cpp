#include "CoreSmph.h"

#include "Clock.h"

#include <algorithm>
#include <errno.h>
#include <immintrin.h>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

// Standard semaphores don't suit. While a thread waits, sem_t makes a system call at every release, so eight
// threads take several times as long as with this lock. libstdc++'s counting_semaphore can lose a wake-up.

namespace {

constexpr uint32_t sleepers = 1u << 31;
constexpr uint32_t permits = sleepers - 1;

// Sleeps until a wake-up. Returns at once if `state` isn't `value`. Returns false when the deadline has
// passed.
bool sleepWhile(const std::atomic<uint32_t>& state, uint32_t value, const timespec* deadline)
{
    return ::syscall(SYS_futex, &state, FUTEX_WAIT_BITSET_PRIVATE, value, deadline, nullptr,
                     FUTEX_BITSET_MATCH_ANY) == 0 ||
           errno != ETIMEDOUT;
}

void wakeOne(const std::atomic<uint32_t>& state)
{
    ::syscall(SYS_futex, &state, FUTEX_WAKE_PRIVATE, 1);
}

}

void CoreSmph::locks()
{
    // Spins first, as most owners release the lock in less time than it takes to fall asleep.
    constexpr int glances = 100;
    for (int glance = 0; glance < glances; ++glance) {
        if (locka())
            return;
        _mm_pause();
    }
    sleepUntilTaken(nullptr);
}

bool CoreSmph::locks(int milliseconds)
{
    if (locka())
        return true;
    const timespec deadline = monotonicDeadline(std::max(milliseconds, 0));
    return sleepUntilTaken(&deadline);
}

bool CoreSmph::locka()
{
    uint32_t seen = state;
    while (seen & permits)
        if (state.compare_exchange_weak(seen, seen - 1))
            return true;
    return false;
}

// relse clears the bit `sleepers`, and wakes one thread. That thread always sets the bit again, as others may
// still sleep. It also wakes the next thread if more permits are free.
bool CoreSmph::sleepUntilTaken(const timespec* deadline)
{
    for (uint32_t seen = state;;) {
        if (seen & permits) {
            const uint32_t left = seen - 1;
            if (!state.compare_exchange_weak(seen, left | sleepers))
                continue;
            if (left & permits)
                wakeOne(state);
            return true;
        }
        if (seen != sleepers && !state.compare_exchange_weak(seen, sleepers))
            continue;
        if (!sleepWhile(state, sleepers, deadline))
            return false;
        seen = state;
    }
}

void CoreSmph::relse()
{
    uint32_t seen = state;
    while (!state.compare_exchange_weak(seen, (seen + 1) & ~sleepers))
        ;
    // wakeOne only uses the address of the lock, because the next owner may have deleted the lock by now.
    if (seen & sleepers)
        wakeOne(state);
}
