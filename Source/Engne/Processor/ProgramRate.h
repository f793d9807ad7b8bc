#pragma once

#include "ProcessorSetup.h"

// How often the program, the inputs of its units and its mixes are updated, in samples.
struct UpdatePeriods {
    long program = 1;
    long process = 1;
    long mix = 0;

    bool operator==(const UpdatePeriods&) const = default;
};

// The program rate: a time that becomes whole pieces. An offline render updates more often.
class ProgramRate {
public:
    void set(long microseconds, int rate, int piece, const ProcessorSetup& setup);    // ten seconds at most
    void choose(bool nowOffline);
    bool takeChange() { return std::exchange(changed, false); }    // has that changed the periods?

    long requested() const { return microseconds; }
    long effective() const { return effectiveMicroseconds; }    // -1 until it is set
    const UpdatePeriods& periods() const { return all[offline]; }
    const UpdatePeriods& periods(bool whenOffline) const { return all[whenOffline]; }

private:
    long microseconds = -1;
    long effectiveMicroseconds = -1;
    UpdatePeriods all[2];
    bool offline = false;
    bool changed = false;
};
