#pragma once

#include <atomic>
#include <chrono>

// A meter of how long samples take. One thread measures, any thread reads.
class CoreTime {
public:
    // At the start it stamps the clock; at the end it adds the time since, and the samples.
    void setmp(bool start, int samples);
    void setms(int samples) { total += samples; }    // adds samples that took no time
    double getmp();    // mean milliseconds a sample since the last call; 0 without samples

    static void sleep(int milliseconds);    // 0 yields the processor

private:
    std::chrono::steady_clock::time_point started;
    std::atomic<double> milliseconds = 0;
    std::atomic<long> total = 0;
};
