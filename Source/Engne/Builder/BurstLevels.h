#pragma once

#include "CoreEnvu.h"

#include <vector>

// How loud a sound is in the bursts of a test signal that show its times: a level for each period of the
// tone.
class BurstLevels {
public:
    BurstLevels(const CoreArry<double>& sound, const CoreEnvu::CoreEnlc& tone);

    // How far a model's way is from this device's, in decibels. Each burst counts from its mean, as gains are
    // measured by the level of the tone, and a follower reads that lower.
    struct Distance {
        double decibels = 0;
        int lead = 0;    // periods by which the device is ahead, as it may hear the sound early
    };
    Distance distance(const BurstLevels& model) const;

    // Makes of a model's sound what the device would have made of it. Each burst ends as loud as before.
    void applyTo(CoreArry<double>& sound, const BurstLevels& model, int lead) const;

private:
    double distance(const BurstLevels& model, int lead) const;

    struct Burst {
        int begin;                     // in the sound
        std::vector<double> levels;    // decibels
    };
    const double period;    // samples
    const int mostLead;     // periods
    std::vector<Burst> bursts;
};
