/*
 * Starts a thread at most once and joins it; one lock keeps starting and joining from overlapping.
 */
#include "CoreTthh.h"

#include <mutex>
#include <pthread.h>
#include <sched.h>

CoreTthh::CoreTthh(bool suspended)
{
    if (!suspended)
        Resume();
}

CoreTthh::~CoreTthh()
{
    terminated = true;
    WaitFor();
}

void CoreTthh::Resume()
{
    std::lock_guard hold(starting);
    if (resumed)
        return;
    resumed = true;
    thread = std::thread([this] {
        start();
        Execute();
    });
}

void CoreTthh::WaitFor()
{
    std::lock_guard hold(starting);
    // Before Resume, or after an earlier join, the thread isn't joinable, so there is nothing to
    // wait for.
    if (thread.joinable() && thread.get_id() != std::this_thread::get_id())
        thread.join();
}

void CoreTthh::exepr()
{
    // Priorities above 2 request real-time scheduling, which most systems refuse to ordinary users.
    const int policy = priority > 2 ? SCHED_RR : SCHED_OTHER;
    sched_param parameters{};
    // Priority 3 gives the lowest real-time priority plus 10, and 4 gives it plus 20. SCHED_OTHER
    // accepts only 0.
    parameters.sched_priority = priority > 2 ? sched_get_priority_min(SCHED_RR) + 10 * (priority - 2) : 0;
    pthread_setschedparam(pthread_self(), policy, &parameters);
}
