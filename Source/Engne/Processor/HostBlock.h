#pragma once

#include "Clock.h"

#include <algorithm>
#include <array>
#include <utility>

// A block of the host: a row of samples for each channel, as floats or as doubles. Inputs and outputs can be
// the same memory.
struct HostBlock {
    static constexpr short untold = 0, live = 2, offline = 4;    // values of `level`

    struct Inputs {
        std::array<const void*, 4> rows{};
        int channels = 2;    // 1: mono; 4 or more: the third and fourth are a side chain
        bool doubles = false;
        long first = 0;    // index of the block's first sample in the rows

        // Copies samples of a channel. A mono input serves both channels. NaN, infinity and the tiniest
        // doubles become 0.
        void read(int channel, long begin, long count, double* to) const;
    } inputs;
    struct Outputs {
        std::array<void*, 2> rows{};
        bool doubles = false;
        bool replacing = true;    // false: adds the samples to those in the rows
        long first = 0;

        void write(int channel, long begin, long count, const double* from) const;
        void silence(long count) const;
    } outputs;

    long frames = 0;
    short level = 0;         // the host's process level, such as `live`
    bool renders = false;    // whether this is an offline render, even if `level` doesn't say so
    double tempo = 0;        // beats a minute; 0 when the host doesn't say
    bool plays = true;       // whether the host's transport runs

    HostBlock part(long begin, long count) const;
    long silentFrames() const;    // returns how many silent frames come before the input's first sound
};

// Finds out whether a host plays in real time. Hosts rarely report an offline render, but then send blocks
// faster than real time.
class HostPace {
public:
    void came(double seconds)    // records the arrival of a block with this length
    {
        const double now = steadySeconds(), passed = now - std::exchange(last, now);
        ahead = std::max(ahead - passed, 0.0) + seconds;
        kept = passed < most && ahead < most ? kept + std::min(passed, seconds) : 0;
    }
    // Returns whether blocks have arrived in real time for the last 0.3 seconds. Only blocks shorter than 0.1
    // seconds are recognised.
    bool isLive() const { return kept > 3 * most; }

private:
    static constexpr double most = 0.1;    // seconds: limit for the time between two blocks, and for `ahead`

    double last = 0,    // time of the last block, in seconds
        ahead = 0;      // seconds by which the received sound is ahead of real time
    double kept = 0;    // seconds for which blocks have arrived in real time
};
