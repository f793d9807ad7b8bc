#pragma once

#include "CoreSmph.h"
#include "HostBlock.h"
#include "StereoRing.h"

// The way past the program: the dry input, as late as the program's sound would be.
struct BypassPath {
    void prcss(const HostBlock& block);    // the caller holds the lock

    CoreSmph
        lock;    // held while a block passes, and shortly while the sound moves from one way to the other
    StereoRing ring;
    long next = 0;     // position of the sample that leaves next
    long delay = 0;    // from the newest to that

    double inputGain = 1;     // of what is in the ring
    double outputGain = 1;    // on the way out
    double level = 1;         // GAINBYPASS; 0 while it is muted
    double ceiling = 1;       // the output is clipped here
};

double clipped(double sample, double ceiling);    // NaN becomes 0
