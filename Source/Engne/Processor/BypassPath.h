#pragma once

#include "CoreSmph.h"
#include "HostBlock.h"
#include "StereoRing.h"

#include <atomic>

// The way past the program: the dry input, as late as the program's sound would be. It shares the clock of
// the program's rings.
struct BypassPath {
    void prcss(const HostBlock& block);    // the caller holds the lock

    CoreSmph
        lock;    // held while a block passes, and shortly while the sound moves from one way to the other
    StereoRing ring;
    long next = 0;     // leaves next
    long delay = 0;    // from the newest sample to that one

    double inputGain = 1;             // of what is in the ring
    double outputGain = 1;            // of the program's controls and trims, on the way out
    std::atomic<double> level = 1;    // GAINBYPASS; 0 while it is muted
    double ceiling = 1;               // where the output is clipped
};

inline double clipped(double sample, double ceiling)
{
    if (sample > -ceiling && sample < ceiling)
        return sample;
    return sample > 0 ? ceiling : sample < 0 ? -ceiling : 0;    // not a number: silence
}
