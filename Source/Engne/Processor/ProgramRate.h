#pragma once

#include "ProcessorSetup.h"

// Numbers of samples from one update to the next.
struct UpdatePeriods {
    long program = 1;    // updates of the program's followers, oscillators and so on
    long process = 1;    // updates of the program's feedback, dry sound and meters
    long mix = 0;        // additional mixes of the program's responses (MIXRATE)

    bool operator==(const UpdatePeriods&) const = default;
};

// The time between program updates, rounded to a multiple of Convolution::piece(). In an offline render, the
// program is updated up to EXPORTAUDIOQUALITY times as often.
class ProgramRate {
public:
    // Sets the time, ten seconds at most.
    void set(long microseconds, int rate, int piece, const ProcessorSetup& setup);
    void choose(bool nowOffline);    // chooses the periods for the next block
    // Returns whether `choose` has changed the periods since the last call.
    bool takeChange() { return std::exchange(changed, false); }

    // Return the time as it was set, and as rounded (-1 until `set` is called); both in microseconds.
    long requested() const { return microseconds; }
    long effective() const { return effectiveMicroseconds; }
    const UpdatePeriods& periods() const { return all[offline]; }
    const UpdatePeriods& periods(bool whenOffline) const { return all[whenOffline]; }

private:
    long microseconds = -1;
    long effectiveMicroseconds = -1;
    UpdatePeriods all[2];
    bool offline = false;
    bool changed = false;
};
