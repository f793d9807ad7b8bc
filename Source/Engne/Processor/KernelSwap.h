#pragma once

#include "CoreArpl.h"
#include "ProgramRate.h"

// Smoothing: a program has two sets of kernels. Each update mixes into the one that is silent, and until the
// next the sound fades over to it.
struct KernelSwap {
    // Makes the fades for both lengths of a period. Not on the audio thread.
    void build(const CoreSptr<CorePool>& pool, const ProgramRate& rate);
    bool active() const { return curve >= 0; }
    const double* window(bool offline, short ofSet) const
    {
        return (ofSet == set ? fades[offline].in : fades[offline].out).data();
    }

    short curve = -1;         // the shape of the fades; below 0 kernels change at once
    bool possible = false;    // the program has a second set, though smoothing may be switched off
    short set = 0;            // that fades in
    long position = 0;        // in the fade, which is read backwards

    struct Fade {
        CoreArpl<double> in, out;
    };
    Fade fades[2];    // of the real-time period, and of the offline one
};
