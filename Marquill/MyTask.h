#pragma once

// Watches how much of a processor this process takes. The daemon calls performWork in every pass of its loop.
// While the process takes as much as the limit or more, a countdown runs, after which the daemon has to end;
// one pass below the limit stops the countdown. With a countdown of 0 passes, the daemon never has to end.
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

    bool performWork(const Snapshot& snapshot = Snapshot::now());    // returns false if the daemon has to end

private:
    const double limit;
    const int countdown;
    int counter = 0;
    int passesLeft = 0;
    bool high = false;
    Snapshot previous;
};
