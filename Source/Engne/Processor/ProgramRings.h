#pragma once

#include "StereoRing.h"

// The rings between the host's blocks and the program. They share one clock: a sample of the input and the
// sample that the program makes of it have the same position. From the oldest to the newest:
//
//     next             leaves for the host next
//     handedOn         is processed next, in whole units
//     next + delay     the end of what may be processed; programs that look ahead see more
//     newest()         comes from the host next
struct ProgramRings {
    StereoRing input, output;
    StereoRing sideChain;    // empty unless the program needs it

    static constexpr long rise = 512;

    long next = 0;
    long handedOn = 0;
    long delay = 0;    // the processing delay
    long ahead = 0;

    // From here on the program hears the sound. That rises for a moment: an echo of its first sample would
    // be a click.
    long beginning = -rise;

    long newest() const { return next + delay + ahead; }
    void restart()    // pieces end where they did the first time
    {
        for (const StereoRing* ring : {&input, &output, &sideChain})
            ring->clear();
        next = 0;
        handedOn = delay;
        beginning = -rise;
    }
    void raise(long from, long count) const    // samples that have just come in
    {
        for (long at = from; at < std::min(from + count, beginning + rise); ++at)
            for (const int channel : {0, 1})
                input.sample(channel, at) *= static_cast<double>(at - beginning) / rise;
    }
};
