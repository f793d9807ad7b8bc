#pragma once

#include "Clock.h"

#include <algorithm>
#include <array>
#include <utility>

// What the host hands over: a row of samples for each channel, as floats or as doubles. Inputs and outputs
// can be the same rows.
struct HostBlock {
    static constexpr short untold = 0, live = 2, offline = 4;    // of the levels

    struct Inputs {
        std::array<const void*, 4> rows{};
        int channels = 2;    // 1 is mono; from 4 on the third and fourth are a side chain
        bool doubles = false;
        long first = 0;    // where the block begins in them

        // A mono input serves both channels. What is no number becomes 0, and so do doubles that nobody
        // hears.
        void read(int channel, long begin, long count, double* to) const;
    } inputs;
    struct Outputs {
        std::array<void*, 2> rows{};
        bool doubles = false;
        bool replacing = true;    // otherwise the samples are added to what the rows hold
        long first = 0;

        void write(int channel, long begin, long count, const double* from) const;
        void silence(long count) const;
    } outputs;

    long frames = 0;
    short level = 0;         // the host's process level
    bool renders = false;    // nobody hears it yet, though the level may not say so
    double tempo = 0;        // beats a minute; 0 when the host doesn't say
    bool plays = true;       // its transport runs

    HostBlock part(long begin, long count) const;
    long silentFrames() const;    // before the first sound that comes in
};

// Hosts rarely tell that they render. But then their blocks come sooner than anybody could hear them.
class HostPace {
public:
    void came(double seconds)    // of sound, in one block
    {
        const double now = steadySeconds(), passed = now - std::exchange(last, now);
        ahead = std::max(ahead - passed, 0.0) + seconds;
        kept = passed < most && ahead < most ? kept + std::min(passed, seconds) : 0;
    }
    bool isLive() const { return kept > 3 * most; }

private:
    static constexpr double most = 0.1;    // seconds that a listener's blocks are ahead of the clock, or late

    double last = 0, ahead = 0;
    double kept = 0;    // that the host has kept to the clock
};
