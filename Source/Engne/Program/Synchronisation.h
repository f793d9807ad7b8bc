#pragma once

#include "ProgramSettings.h"

#include <span>

// Measured responses don't start at the same sample. Each has a sync point, mostly where its direct sound
// peaks, and a load lays the responses of a section over each other there.
struct SyncSearch {
    ProgramSettings::Alignment alignment;
    double trainThreshold = 0;
    bool positive = true;    // a response of the section is; otherwise all are searched inverted

    struct Response {
        std::span<const double> left, right;    // of one channel twice the same
        int index = 0;                          // in its section
        int displacement = 0;                   // samples, by which the program moves its point
    };
    // −1 for silence. `firstPoint` is that of the section's first response.
    long synch(const Response& response, long firstPoint) const;

    static bool inphs(std::span<const double> samples);    // do they lean to positive samples?

private:
    long search(const Response& response, long firstPoint) const;
};
