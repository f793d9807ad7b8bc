#pragma once

#include <vector>

struct soxr;

// The sample rates that can be converted into each other.
class DataRtcv {
public:
    static const std::vector<int>& inits();    // in rising order
    static bool isspp(int rate);
};

// Converts the rate of interleaved samples as they come. What comes out lies where it was: no delay, no loss
// at the ends.
class CoreRtcv {
public:
    CoreRtcv(int from, int to, int channels);
    ~CoreRtcv();
    CoreRtcv(const CoreRtcv&) = delete;
    CoreRtcv& operator=(const CoreRtcv&) = delete;

    // Takes input frames (none: the end) and answers how many came out, up to `room`; `taken` is how many it
    // used.
    long convert(const double* input, long frames, double* output, long room, long& taken);

    // Multiplies by the Blackman window, or a power of it, over the whole length or its first half.
    static void flblk(long n, double* values, double power, bool half);

private:
    soxr* const converter;
};
