#pragma once

#include <array>

// What the host hands over: a row of samples for each channel, as floats or as doubles. Inputs and outputs
// can be the same rows.
struct HostBlock {
    static constexpr short offline = 4;    // of the levels

    struct Inputs {
        std::array<const void*, 4> rows{};
        int channels = 2;    // 1 is mono; from 4 on the third and fourth are a side chain
        bool doubles = false;
        long first = 0;    // where the block begins in them

        // A mono input serves both channels. What is no number becomes 0, and so do doubles that nobody
        // hears.
        void read(int channel, long begin, long count, double gain, double* to) const;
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
    short level = 0;      // the host's process level
    double tempo = 0;     // beats a minute; 0 when the host doesn't say
    bool plays = true;    // its transport runs

    HostBlock part(long begin, long count) const;
    long silentFrames() const;    // before the first sound that comes in
};
