#pragma once

// A detector that measures the level of whole blocks of samples. The follower that owns it asks for its
// sizes, prepares it once, feeds it, and reads it once per update.
class CoreEvfb {
public:
    struct Sizes {
        int block = 16;    // how many samples to collect at most before a call
        int step = 4;      // it takes a multiple of this many
    };

    virtual ~CoreEvfb() = default;
    virtual Sizes getps() const { return {}; }
    virtual void init_(float rate, int longestBlock) = 0;
    virtual void prcss(const float* samples, int count) = 0;
    virtual float getou() = 0;    // linear; a peak starts anew after it
};
