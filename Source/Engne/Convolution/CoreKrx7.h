#pragma once

#include "CoreArpl.h"
#include "CoreSmph.h"

#include <atomic>

// The tail fade window of an H section: it lets the end of a synchronised response fall to zero.
class CoreKrx7 {
public:
    explicit CoreKrx7(CoreSptr<CorePool> pool) : pool(std::move(pool)) {}

    void init_(int fadeMicroseconds, short shape);    // a shape of CoreButl::fdecc
    void setrt(int rate);

    bool setbf(bool on);    // builds the window; false when it is off, or the time takes no sample
    void appbf(double* samples, int count);    // fades the end; a shorter block gets the window's start

private:
    const CoreSptr<CorePool> pool;
    int fadeMicroseconds = 0;
    short shape = 0;

    CoreSmph lock;    // guards the rate and the window
    int rate = 0;
    CoreArpl<double> window;
    std::atomic<bool> active = false;
};
