#pragma once

#include "StereoRing.h"

// The ring buffers between the host's blocks and the program. Positions count samples, and processed sound
// has the same position as its input. From the oldest position to the newest:
//
//     next             the next output sample for the host
//     handedOn         the next input sample to process
//     next + delay     from here on, no input is processed yet, but programs can look ahead
//     newest()         place for the next input sample from the host
struct ProgramRings {
    StereoRing input, output;
    StereoRing sideChain;    // empty unless the program needs a side chain

    static constexpr long rise = 512;    // length of the fade-in at `beginning`, in samples

    long next = 0;
    long handedOn = 0;
    long delay = 0;    // latency of the processing, in samples
    long ahead = 0;    // samples that programs can look ahead

    // Position where the program's input begins to fade in: a sudden first sample would click, and so would
    // each of its echoes.
    long beginning = -rise;

    long newest() const { return next + delay + ahead; }
    void restart()    // starts again at position 0, so that every render splits the sound at the same points
    {
        for (const StereoRing* ring : {&input, &output, &sideChain})
            ring->clear();
        next = 0;
        handedOn = delay;
        beginning = -rise;
    }
    // Applies the fade-in to new input.
    void raise(long from, long count) const
    {
        for (long at = from; at < std::min(from + count, beginning + rise); ++at)
            for (const int channel : {0, 1})
                input.sample(channel, at) *= static_cast<double>(at - beginning) / rise;
    }
};
