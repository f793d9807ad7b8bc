#pragma once

#include "CoreArpl.h"
#include "CoreSmph.h"

#include <atomic>

// The tail fade window of an H section: it lets the end of a synchronised response fall to zero. For
// diagnosis it can also write the responses of one channel to a wave file.
class CoreKrx7 {
public:
    explicit CoreKrx7(CoreSptr<CorePool> pool) : pool(std::move(pool)) {}

    void init_(int fadeMicroseconds, short shape);    // a shape of CoreButl::fdecc
    void initd(const CoreAnsx& exportPath, int exportChannel);
    void setrt(int newRate) { rate = newRate; }

    bool setbf(bool on);    // builds the window; false when it is off, or the time takes no sample
    void appbf(double* samples, int count);    // fades the end; a shorter block gets the window's start

    bool isdbg() const { return exportChannel > 0; }
    void debug(int channel, int count, const double* samples);    // writes them if this is the channel

private:
    const CoreSptr<CorePool> pool;
    std::atomic<int> rate = 0;
    int fadeMicroseconds = 0;
    short shape = 0;

    CoreAnsx exportPath = "0";
    int exportChannel = -1;
    CoreSmph exporting;

    CoreSmph lock;    // guards the window
    CoreArpl<double> window;
    std::atomic<int> builtLength = 0;
    std::atomic<bool> active = false;
};
