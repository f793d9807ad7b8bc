#pragma once

#include "CoreArpl.h"
#include "CoreSmph.h"

#include <atomic>

// Fades out the end of responses that have been convolved with responses from sync slots (CoreVcsy). For
// diagnosis, this class can also write the responses of one channel to a wave file. Any thread may fade
// responses while another thread builds the window.
class CoreKrx7 {
public:
    explicit CoreKrx7(CoreSptr<CorePool> pool) : pool(std::move(pool)) {}

    void init_(int fadeMicroseconds, short shape);    // `shape` as in CoreButl::fdecc
    // Sets the file and the channel that `debug` writes. With channel 0 or less, `debug` writes nothing.
    void initd(const CoreAnsx& exportPath, int exportChannel);
    void setrt(int newRate) { rate = newRate; }

    // Switches the fade on or off, and builds its window. Returns false if the fade is off or shorter than a
    // sample.
    bool setbf(bool on);
    // Fades out the end of a response. If the response is shorter than the window, the fade breaks off early.
    void appbf(double* samples, int count);

    bool isdbg() const { return exportChannel > 0; }
    // Writes the samples to the wave file if `channel` is the one that initd has set.
    void debug(int channel, int count, const double* samples);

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
