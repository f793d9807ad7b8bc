#pragma once

#include "CoreArpl.h"

// Smoothing: fades from one response to the next. The program's first section has two kernels, each with its
// own response. A new response is mixed for the kernel that isn't heard. When the mix is ready, the input
// fades over to that kernel, from the next convolution block on. The old kernel still plays its echoes.
struct KernelSwap {
    // Creates the windows for fades of `length` frames. The audio thread must not call this.
    void build(const CoreSptr<CorePool>& pool, long length);
    bool active() const { return curve >= 0; }

    // Returns the gains for the input of kernel 0 or 1, in reverse order: the first gain is at index
    // position(). Between two fades, all gains are 1 for the kernel that is heard, and 0 for the other one.
    const double* window(short kernel) const { return windows[left > 0][kernel == heard].data(); }
    long position() const { return left > 0 ? left : length; }

    short curve = -1;         // shape of the fades; below 0, responses change at once
    bool possible = false;    // whether the program has a second kernel
    short heard = 0;          // the kernel that is heard or fades in, 0 or 1
    long length = 0;          // length of a fade, in frames
    long left = 0;            // frames until the present fade ends; 0 between fades

private:
    CoreArpl<double> windows[2][2];    // indices: whether a fade runs; whether the window is for `heard`
    short builtCurve = -1;
};
