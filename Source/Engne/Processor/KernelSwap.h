#pragma once

#include "CoreArpl.h"

// Smoothing: the first section has two sets of convolution kernels, each with a response of its own. A new
// response is mixed into the set that isn't heard. When the mix is ready, and both sets begin a new block of
// input, the input fades from one set to the other. So each set plays a block through a single response, to
// the end of its echoes.
struct KernelSwap {
    // Makes the windows for fades of `length` frames; not on the audio thread.
    void build(const CoreSptr<CorePool>& pool, long length);
    bool active() const { return curve >= 0; }

    // Returns the gains for a set's input, to be read backwards from position(). Between two fades, the gains
    // are all 1 for the set that is heard, and all 0 for the other set.
    const double* window(short ofSet) const { return windows[left > 0][ofSet == set].data(); }
    long position() const { return left > 0 ? left : length; }

    short curve = -1;         // shape of the fades; below 0, responses change at once
    bool possible = false;    // the program has a second set, though smoothing may be off
    short set = 0;            // number of the set that is heard, or fades in
    long length = 0;          // length of a fade, in frames
    long left = 0;            // frames until the present fade ends; 0 between fades

private:
    CoreArpl<double> windows[2][2];    // [whether a fade goes on][whether the window is for `set`]
    short builtCurve = -1;
};
