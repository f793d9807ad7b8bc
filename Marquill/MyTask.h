#pragma once

// Watches the CPU load of this process. The daemon calls performWork in every pass of its loop. While the
// load is at the limit or above, a countdown runs, after which the daemon must end. One pass below the limit
// stops the countdown. With a countdown of 0 passes, the daemon never has to end.
class MyTask {
public:
    struct Snapshot {    // times in seconds
        double processorTime = 0;
        double timeOfDay = 0;
        static Snapshot now();
    };

    MyTask(double cpuLimitPercent, int countdownPasses) : limit(cpuLimitPercent), countdown(countdownPasses)
    {
    }

    bool performWork(const Snapshot& snapshot = Snapshot::now());    // returns false if the daemon must end

private:
    const double limit;
    const int countdown;
    int counter = 0;
    int passesLeft = 0;
    bool high = false;
    Snapshot previous;
};
