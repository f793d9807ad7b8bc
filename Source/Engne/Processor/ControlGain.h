#pragma once

#include <utility>

// The gain of a control that the player moves. However far that goes, it takes a moment to get there.
class ControlGain {
public:
    void aim(double gain)
    {
        if (std::exchange(aimed, gain) != gain)
            left = moment;
    }
    void settle(double gain)
    {
        now = aimed = gain;
        left = 0;
    }
    void amplify(double* samples, long count)
    {
        if (left == 0 && aimed == 1)    // as it mostly is
            return;
        long i = 0;
        for (; i < count && left > 0; --left) {
            now += (aimed - now) / static_cast<double>(left);
            samples[i++] *= now;
        }
        for (const double gain = aimed; i < count; ++i)
            samples[i] *= gain;
    }

private:
    static constexpr long moment = 512;

    double now = 1, aimed = 1;
    long left = 0;    // samples
};
