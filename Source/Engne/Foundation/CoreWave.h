#pragma once

#include "CoreArpl.h"

#include <vector>

// Several channels of double samples.
class CoreWave {
public:
    CoreWave(CoreSptr<CorePool> pool, long frames, short channels);

    double* getwv(short channel) const;                                   // null for a channel that it lacks
    double** getwv() { return starts.data(); }                            // all channels
    void** getwg() { return reinterpret_cast<void**>(starts.data()); }    // the same, untyped
    long getdm() const { return frames; }
    short getch() const { return static_cast<short>(starts.size()); }

    void reset();    // zeroes every sample
    // Copies a channel, or all of them (-1), as far as both reach.
    void copy_(long to, long count, const CoreWave& source, long from, short channel = -1);

private:
    long frames;
    std::vector<CoreArpl<double>> samples;
    std::vector<double*> starts;
};
