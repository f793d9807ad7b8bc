#pragma once

#include "CoreArpl.h"

// Smoothing: the first section has two sets of kernels. What is new is mixed into the one that isn't heard.
// When it is ready, and both sets begin a new block of input, that fades from one to the other. So each block
// is heard through one response, to the end of its echoes.
struct KernelSwap {
    void build(const CoreSptr<CorePool>& pool, long length);    // of a fade; not on the audio thread
    bool active() const { return curve >= 0; }

    // What a set hears, read backwards from a position: through the fade, or all or nothing while there is
    // none.
    const double* window(short ofSet) const { return windows[left > 0][ofSet == set].data(); }
    long position() const { return left > 0 ? left : length; }

    short curve = -1;         // the shape of the fades; below 0 kernels change at once
    bool possible = false;    // the program has a second set, though smoothing may be switched off
    short set = 0;            // that is heard, or fades in
    long length = 0;
    long left = 0;    // frames of the fade

private:
    CoreArpl<double> windows[2][2];    // while it fades; of the set that is heard
    short builtCurve = -1;
};
