#pragma once

#include "CoreEnvu.h"
#include "CoreWvfr.h"

#include <vector>

// The recording of a test signal, read one step after the other.
class MeasuredSteps {
public:
    MeasuredSteps(CoreSptr<CoreFsys> archive, const CoreAnsx& recording, const CoreEnvu::CoreEnlc& tone);

    bool opened() const { return reader.getrr() > 0; }
    int size() const { return count; }    // the last one may lack its pause
    bool next();                          // false at the recording's end
    // The mean of both channels, or the only one. Silent where the recording has ended.
    std::span<const double> samples() const { return left; }

private:
    CoreWvfr reader;
    int count = 0;
    std::vector<double> left, right;
};

// One step of a hold series.
struct MeasuredStep {
    // What the device has made of the tone at its end, in decibels.
    double settledGain(const CoreEnvu::CoreEnlc& tone) const;

    std::span<const double> response;
    CoreArry<double> reference;    // the envelope of the signal that was played
    CoreAnsx name;                 // of its value, below the data folder
    int hold = 0;                  // the index of its hold time
};

// The highest magnitude in each window, as far as they end within the first `end` samples; 0 in the others.
CoreArry<double> peakEnvelope(std::span<const double> samples, double window, double end);
