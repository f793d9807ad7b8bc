#pragma once

#include "CoreArpl.h"
#include "Kernel.h"

// An element: an impulse response, or what several are mixed into. It has n samples for each channel.
class StereoBuffer {
public:
    StereoBuffer() = default;
    StereoBuffer(const CoreSptr<CorePool>& pool, long n)
    {
        left.init_(pool, CorePool::doubles, n, "CNVL");
        right.init_(pool, CorePool::doubles, n, "CNVL");
    }
    long size() const { return left.size(); }
    operator Stereo() const { return {left.data(), right.data()}; }

private:
    CoreArpl<double> left, right;
};
