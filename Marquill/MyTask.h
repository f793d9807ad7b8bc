#pragma once

// Watches how much of a processor this process takes, once in every pass of the daemon's loop. Above the
// limit it counts down, and then says that the daemon has to end; one pass below starts the countdown anew. A
// countdown of 0 never ends.
class MyTask {
public:
    struct Snapshot {    // seconds
        double processorTime = 0;
        double timeOfDay = 0;
        static Snapshot now();
    };

    MyTask(double cpuLimitPercent, int countdownPasses) : limit(cpuLimitPercent), countdown(countdownPasses)
    {
    }

    bool performWork(const Snapshot& snapshot = Snapshot::now());    // false: end

private:
    const double limit;
    const int countdown;
    int counter = 0;
    int passesLeft = 0;
    bool high = false;
    Snapshot previous;
};
