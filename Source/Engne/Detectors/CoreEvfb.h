#pragma once

// Measures the level of whole blocks of samples. Its follower calls getps and init_ once, prcss for each
// block, and getou once per update.
class CoreEvfb {
public:
    struct Sizes {
        int block = 16;    // most samples to collect before a call of prcss
        int step = 4;      // prcss takes a multiple of this many samples
    };

    virtual ~CoreEvfb() = default;
    virtual Sizes getps() const { return {}; }
    virtual void init_(float rate, int longestBlock) = 0;
    virtual void prcss(const float* samples, int count) = 0;
    virtual float getou() = 0;    // returns the linear level, mostly the highest since the last call
};
