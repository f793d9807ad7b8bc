#pragma once

#include "CoreEnvu.h"

#include <vector>

// The levels of a sound during the measured bursts of a test signal, with a value for each period of the
// tone.
class BurstLevels {
public:
    BurstLevels(const CoreArry<double>& sound, const CoreEnvu::CoreEnlc& tone);

    // The difference between the levels of a device and of its model. A constant difference within a burst
    // doesn't count: the model's follower reads a lower level than the tone has, which changes the gain.
    struct Distance {
        double decibels = 0;    // root mean square of the differences
        int lead = 0;    // periods by which the device is earlier than the model, as devices may look ahead
    };
    Distance distance(const BurstLevels& model) const;    // returns the distance at the best `lead`

    // Gives the sound of a model the levels of this device. Each burst ends as loud as before.
    void applyTo(CoreArry<double>& sound, const BurstLevels& model, int lead) const;

private:
    double distance(const BurstLevels& model, int lead) const;

    struct Burst {
        int begin;
        std::vector<double> levels;    // decibels
    };
    const double period;    // length of the tone's period, in samples
    const int mostLead;     // highest lead that is tried, in periods
    std::vector<Burst> bursts;
};
