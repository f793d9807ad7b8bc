#pragma once

#include "StereoRing.h"

// The rings between the host's blocks and the program. Their positions count samples: processing reads the
// input at a position, and writes the output at the same position. From the oldest to the newest:
//
//     next             leaves for the host next
//     handedOn         is processed next, in whole units
//     next + delay     the end of what may be processed; programs that look ahead see more
//     newest()         comes from the host next
struct ProgramRings {
    StereoRing input, output;
    StereoRing sideChain;    // empty unless the program needs a side chain

    static constexpr long rise = 512;    // length of the fade-in at `beginning`, in samples

    long next = 0;
    long handedOn = 0;
    long delay = 0;    // the processing delay
    long ahead = 0;    // samples that programs can look ahead

    // Position where the program's input begins to fade in: a sudden first sample would click, and so would
    // each of its echoes.
    long beginning = -rise;

    long newest() const { return next + delay + ahead; }
    void restart()    // begins at position 0 again, so that pieces end where they did the first time
    {
        for (const StereoRing* ring : {&input, &output, &sideChain})
            ring->clear();
        next = 0;
        handedOn = delay;
        beginning = -rise;
    }
    // Applies the fade-in to input that has just come.
    void raise(long from, long count) const
    {
        for (long at = from; at < std::min(from + count, beginning + rise); ++at)
            for (const int channel : {0, 1})
                input.sample(channel, at) *= static_cast<double>(at - beginning) / rise;
    }
};
