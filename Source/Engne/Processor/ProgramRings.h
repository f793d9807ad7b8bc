#pragma once

#include "StereoRing.h"

#include <atomic>

// The rings between the host's blocks and the program. They share one clock: a sample of the input and the
// sample that the program makes of it have the same position. From the oldest to the newest:
//
//     next          leaves for the host next
//     next + delay  may be processed from the next block on; programs that look ahead see `ahead` more
//     newest()      comes from the host next
struct ProgramRings {
    StereoRing input, output;
    StereoRing sideChain;    // empty unless the program needs it

    long next = 0;
    long delay = 0;    // the processing delay
    long ahead = 0;
    long handedOn = 0;                  // to the processing
    std::atomic<long> processed = 0;    // and done

    long newest() const { return next + delay + ahead; }
    long waiting() const { return next + delay - handedOn; }    // to be handed on
};
