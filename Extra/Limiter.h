#pragma once

#include "AudioProcessor.h"

#include <limits>

// A stereo peak limiter with a ceiling of 1.0 and no look-ahead. Three followers share the attack; the
// deepest of the quick one and the two slower, lighter ones decides. Channels after the first two pass
// through.
class Limiter final : public AudioProcessor {
public:
    Limiter() { updateReleases(); }

    void setGain(double decibels);    // drives the signal into the ceiling
    void setAttackTime(double milliseconds);
    void setReleaseTime(double milliseconds);
    void setTempo(double beatsPerMinute);    // a host without transport sends 0: that changes nothing
    void setAutoRelease(bool on);            // the release lasts a sixteenth note
    double getGainReductionDb();             // the deepest since the last call; 0 or negative

private:
    struct Follower {
        double releaseShare;
        double weight;
        double release = 0.0;    // the coefficient
        double envelope = 0.0;
    };

    void processDsp(double** channels, int samples) override;
    void oversampleSetup() override { followerRate = oversampledRate(); }
    void updateReleases();
    double coefficient(double milliseconds) const;

    double gain = 1.0;
    double attack = 0.0;    // the coefficient: 0 follows at once
    double releaseMilliseconds = 500.0;
    double autoReleaseMilliseconds = 120.0;
    bool autoRelease = false;
    double tempo = std::numeric_limits<double>::quiet_NaN();    // none yet: equals no other
    double followerRate = 44100.0;    // the coefficients follow it when next a time is set
    double heldGain = 1.0;
    std::array<Follower, 3> followers{{{0.25, 1.0}, {0.5, 0.3}, {1.0, 0.3}}};
};
