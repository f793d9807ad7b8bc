#pragma once

// Measures the level of blocks of samples. Its follower (CoreEnvf) calls getps and init_ once, and prcss for
// each block. Each update reads the level by getou, or by a getter of the derived class.
class CoreEvfb {
public:
    struct Sizes {
        int block = 16;      // most samples to collect before a call of prcss
        int multiple = 4;    // prcss takes a multiple of this many samples
    };

    virtual ~CoreEvfb() = default;
    virtual Sizes getps() const { return {}; }
    virtual void init_(float rate, int longestBlock) = 0;
    virtual void prcss(const float* samples, int count) = 0;
    virtual float getou() = 0;    // returns the linear level, in most classes the highest since the last call
};
