#pragma once

#include "ProgramSettings.h"

#include <span>

// Finds the sync points of measured responses, which don't all start at the same sample. The sync point
// mostly lies where the direct sound peaks. A load aligns the responses of a section by these points.
struct SyncSearch {
    ProgramSettings::Alignment alignment;
    // With `alignment.train`, the sync point of the first response is where the response first exceeds this
    // part of its peak.
    double trainThreshold = 0;
    // Whether the largest peak is positive in at least one response. If false, the search inverts all
    // responses, unless `alignment.firstPeak` is set.
    bool positive = true;

    struct Response {
        std::span<const double> left, right;    // samples of each channel; identical for a mono file
        int index = 0;                          // number of the response in its section, from 0
        int displacement = 0;                   // samples by which the program moves the sync point
    };
    // Returns the sync point, in samples; a silent response may have −1. `firstPoint` is the sync point of
    // the section's first response.
    long synch(const Response& response, long firstPoint) const;

    static bool inphs(std::span<const double> samples);    // returns whether the largest peak is positive

private:
    long search(const Response& response, long firstPoint) const;
};
