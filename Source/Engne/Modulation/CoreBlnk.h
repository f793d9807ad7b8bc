#pragma once

// The clock by which all indicators blink together: on for a second, off for the next. Any thread may read
// it.
class CoreBlnk {
public:
    explicit CoreBlnk(double (*secondsNow)() = steadySeconds) : secondsNow(secondsNow), start(secondsNow()) {}

    bool getvl() const;
    double seconds() const { return secondsNow() - start; }    // since it was made

private:
    static double steadySeconds();

    double (*secondsNow)();
    double start;
};
