#pragma once

#include "CoreArpl.h"

#include <vector>

// Several channels of double samples.
class CoreWave {
public:
    CoreWave(CoreSptr<CorePool> pool, long frames, short channels);

    double* getwv(short channel) const;           // returns null if there is no such channel
    double** getwv() { return starts.data(); }    // returns all channels
    void** getwg() { return reinterpret_cast<void**>(starts.data()); }    // returns all channels, untyped
    long getdm() const { return frames; }
    short getch() const { return static_cast<short>(starts.size()); }

    void reset();    // zeroes every sample
    // Copies up to `count` samples of a channel, or of all channels if `channel` is -1. Stops where one of
    // the two waves ends.
    void copy_(long to, long count, const CoreWave& source, long from, short channel = -1);

private:
    long frames;
    std::vector<CoreArpl<double>> samples;
    std::vector<double*> starts;
};
