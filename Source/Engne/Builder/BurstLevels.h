#pragma once

#include "CoreEnvu.h"

#include <vector>

// The levels of a sound during the measured bursts of a test signal, with a value for each period of the
// tone.
class BurstLevels {
public:
    BurstLevels(const CoreArry<double>& sound, const CoreEnvu::CoreEnlc& tone);

    // How much the levels of a device differ from those of its model. A constant difference within a burst is
    // ignored.
    struct Distance {
        double decibels = 0;    // root mean square of the differences
        int lead = 0;           // periods of the tone by which the device reacts earlier than its model
    };
    // Tries each `lead` up to `mostLead`, and returns the smallest distance.
    Distance distance(const BurstLevels& model) const;

    // Changes a model's sound, so that its level follows the level of this device. At the end of each burst,
    // the level stays about the same.
    void applyTo(CoreArry<double>& sound, const BurstLevels& model, int lead) const;

private:
    double distance(const BurstLevels& model, int lead) const;

    struct Burst {
        int begin;
        std::vector<double> levels;    // decibels
    };
    const double period;    // length of the tone's period, in samples
    const int mostLead;     // highest `lead` that is tried, in periods of the tone
    std::vector<Burst> bursts;
};
