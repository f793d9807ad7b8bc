#pragma once

#include <chrono>
#include <cmath>

// The clock by which all indicators blink together: on for a second, off for the next. Any thread may read
// it.
class CoreBlnk {
public:
    explicit CoreBlnk(double (*secondsNow)() = steadySeconds) : secondsNow(secondsNow), start(secondsNow()) {}

    // Returns whether the indicators are on.
    bool getvl() const
    {
        const double phase = std::fmod(seconds(), 2);
        return phase > 0 && phase < 1;
    }
    double seconds() const { return secondsNow() - start; }    // returns the time since the clock was made

private:
    static double steadySeconds()
    {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }

    double (*secondsNow)();
    double start;
};
