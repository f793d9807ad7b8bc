#pragma once

#include "ProcessorSetup.h"

// Samples between updates of the program, of its feedback, dry sound and meters, and between extra mixes
// of its responses.
struct UpdatePeriods {
    long program = 1;
    long process = 1;
    long mix = 0;

    bool operator==(const UpdatePeriods&) const = default;
};

// The time between program updates, rounded to whole pieces (Convolution::piece). During an offline render,
// updates come up to EXPORTAUDIOQUALITY times as often.
class ProgramRate {
public:
    // Sets the time, ten seconds at most.
    void set(long microseconds, int rate, int piece, const ProcessorSetup& setup);
    void choose(bool nowOffline);    // chooses the periods for the next block
    // Returns whether choose has changed the periods since the last call.
    bool takeChange() { return std::exchange(changed, false); }

    // Return the time as it was set, and as rounded (-1 until set is called); both in microseconds.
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
