#pragma once

#include <vector>

struct soxr;

// The sample rates that can be converted into each other.
class DataRtcv {
public:
    static const std::vector<int>& inits();    // returns these rates in rising order
    static bool isspp(int rate);               // returns whether a rate is one of them
};

// Converts the sample rate of a stream of interleaved samples, without delay and without loss at the ends.
class CoreRtcv {
public:
    CoreRtcv(int from, int to, int channels);
    ~CoreRtcv();
    CoreRtcv(const CoreRtcv&) = delete;
    CoreRtcv& operator=(const CoreRtcv&) = delete;

    // Converts input frames; 0 frames mark the end of the input. Returns the number of output frames, at most
    // `room`. `taken` gets the number of input frames that were used.
    long convert(const double* input, long frames, double* output, long room, long& taken);

    // Multiplies the values by a Blackman window of length n; with `half`, only the first n / 2 + 1 values.
    // With a `power` above 0, the window is raised to the power ceil(power) + 1.
    static void flblk(long n, double* values, double power, bool half);

private:
    soxr* const converter;
};
