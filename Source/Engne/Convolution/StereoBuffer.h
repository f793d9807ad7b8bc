#pragma once

#include "CoreArpl.h"
#include "Kernel.h"

#include <cstring>

// Memory for two channels of n samples, such as an impulse response. If `sides` is 1, both channels share the
// same samples.
class StereoBuffer {
public:
    StereoBuffer() = default;
    StereoBuffer(const CoreSptr<CorePool>& pool, long n, int sides = 2)
    {
        left.init_(pool, CorePool::doubles, n, "CNVL");
        if (sides == 2)
            right.init_(pool, CorePool::doubles, n, "CNVL");
    }
    long size() const { return left.size(); }
    bool operator==(const StereoBuffer& other) const    // compares bit by bit
    {
        const auto equal = [](const CoreArpl<double>& one, const CoreArpl<double>& two) {
            return one.size() == two.size() &&
                   std::memcmp(one.data(), two.data(), one.size() * sizeof(double)) == 0;
        };
        return equal(left, other.left) && equal(right, other.right);
    }
    operator Stereo() const { return {left.data(), right.data() ? right.data() : left.data()}; }

private:
    CoreArpl<double> left, right;
};
