#pragma once

#include "CoreTime.h"

#include <array>
#include <atomic>
#include <utility>

// Measures how long blocks keep the CPU and the GPU busy.
class LoadMeters {
public:
    CoreTime processor, gpu;    // started and stopped by the thread that processes

    // Updates the displayed readings only when `blinks` becomes false: users couldn't read faster changes.
    void show(bool blinks, int rate)
    {
        if (!std::exchange(blinked, blinks) || blinks)
            return;
        shown[0] = reading(processor, rate);
        shown[1] = reading(gpu, rate);
    }
    void rest()    // shows 0 while nothing is processed
    {
        for (std::atomic<double>& seconds : shown)
            seconds = 0;
    }
    double secondsPerSample(int meter) const { return shown[meter]; }    // 0: CPU, 1: GPU

private:
    static double reading(CoreTime& meter, int rate)
    {
        const double seconds = meter.getmp() * 0.001;
        return rate * seconds < 1 ? seconds : 0;
    }

    std::array<std::atomic<double>, 2> shown{};
    bool blinked = false;
};
