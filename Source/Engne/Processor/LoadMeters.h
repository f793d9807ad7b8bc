#pragma once

#include "CoreTime.h"

#include <array>
#include <atomic>
#include <utility>

// How long blocks keep the processor and the GPU busy.
class LoadMeters {
public:
    CoreTime processor, gpu;    // whoever works for a block stamps these

    // What is shown is taken over whenever the blink clock goes off: a reading that changes with every block
    // can't be read.
    void show(bool blinks, int rate)
    {
        if (!std::exchange(blinked, blinks) || blinks)
            return;
        shown[0] = reading(processor, rate);
        shown[1] = reading(gpu, rate);
    }
    void rest()    // nothing is processed
    {
        for (std::atomic<double>& seconds : shown)
            seconds = 0;
    }
    double secondsPerSample(int meter) const { return shown[meter]; }    // 0 the processor, 1 the GPU

private:
    static double reading(CoreTime& meter, int rate)
    {
        const double seconds = meter.getmp() * 0.001;
        return rate * seconds < 1 ? seconds : 0;
    }

    std::array<std::atomic<double>, 2> shown{};
    bool blinked = false;
};
