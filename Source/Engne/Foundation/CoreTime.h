#pragma once

#include <atomic>
#include <chrono>

// Measures the mean processing time of a sample. One thread measures, and any thread may read the result.
class CoreTime {
public:
    // If `start` is true, starts a measurement. Otherwise ends it, and adds its time and `samples`.
    void setmp(bool start, int samples);
    void setms(int samples) { total += samples; }    // adds samples, but no time
    double getmp();    // returns the mean milliseconds per sample since the last call; 0 without samples

    static void sleep(int milliseconds);    // waits; 0 only yields to other threads

private:
    std::chrono::steady_clock::time_point started;
    std::atomic<double> milliseconds = 0;
    std::atomic<long> total = 0;
};
