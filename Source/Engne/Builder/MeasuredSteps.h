#pragma once

#include "CoreEnvu.h"
#include "CoreWvfr.h"

#include <vector>

// Reads the steps of a test signal from its recording, one after the other.
class MeasuredSteps {
public:
    MeasuredSteps(CoreSptr<CoreFsys> archive, const CoreAnsx& recording, const CoreEnvu::CoreEnlc& tone);

    bool opened() const { return reader.getrr() > 0; }
    int size() const { return count; }    // number of steps; the last one may lack its final pause
    bool next();                          // reads the next step; returns false at the recording's end
    // Returns the samples of the current step: the mean of both channels, or the only channel. After the
    // recording's end, samples are 0.
    std::span<const double> samples() const { return left; }

private:
    CoreWvfr reader;
    int count = 0;
    std::vector<double> left, right;
};

// The recording of a single step of a hold series.
struct MeasuredStep {
    // Returns the device's gain at the tone's end, in decibels.
    double settledGain(const CoreEnvu::CoreEnlc& tone) const;

    std::span<const double> response;
    CoreArry<double> reference;    // the envelope of the signal that was played
    CoreAnsx name;                 // path of the file for the measured value, relative to the data folder
    int hold = 0;                  // index of the step's hold time
};

// Returns the peak of each window. `window` and `end` are in samples. Windows that reach beyond `end` have a
// peak of 0.
CoreArry<double> peakEnvelope(std::span<const double> samples, double window, double end);
