#include "MyTask.h"

#include "Log.h"

#include <cmath>
#include <sys/resource.h>
#include <sys/time.h>

MyTask::Snapshot MyTask::Snapshot::now()
{
    const auto seconds = [](const timeval& time) { return time.tv_sec + time.tv_usec / 1e6; };
    Snapshot now;
    rusage usage{};
    if (getrusage(RUSAGE_SELF, &usage) == 0)
        now.processorTime = seconds(usage.ru_utime) + seconds(usage.ru_stime);
    timeval time{};
    gettimeofday(&time, nullptr);
    now.timeOfDay = seconds(time);
    return now;
}

bool MyTask::performWork(const Snapshot& now)
{
    ++counter;
    if (now.timeOfDay == previous.timeOfDay)
        return true;
    // Rounds the load to a multiple of 10 %, both for the log and for the comparison with the limit.
    const double share = (now.processorTime - previous.processorTime) / (now.timeOfDay - previous.timeOfDay);
    const double percent = std::round(share * 10) * 10;
    report("Running (%d) ... %%CPU: %.01f", counter, percent);

    if (percent < limit) {
        high = false;
    } else if (!high) {
        high = true;
        passesLeft = countdown;
        report("Warning - CPU is too high (max %d%%)", static_cast<int>(limit));
    } else if (countdown > 0) {
        report("Time until shutdown: %ds", passesLeft);
        if (--passesLeft == 0)
            return false;
    }
    previous = now;
    return true;
}
