#pragma once

#include "AudioProcessor.h"

#include <limits>

// A stereo peak limiter with a threshold of 1.0 and no look-ahead. It has three envelope followers with the
// same attack: a quick one, and two with a slower release and a lower weight. The highest of the three sets
// the gain reduction. Channels after the first two aren't limited.
class Limiter final : public AudioProcessor {
public:
    Limiter() { updateReleases(); }

    void setGain(double decibels);    // sets the gain before the limiter
    void setAttackTime(double milliseconds);
    void setReleaseTime(double milliseconds);
    void setTempo(double beatsPerMinute);    // ignores 0, which a host without transport sends
    void setAutoRelease(bool on);            // sets whether the release lasts a sixteenth note
    double getGainReductionDb();             // returns the deepest reduction since the last call: 0 or below

private:
    struct Follower {
        double releaseShare;    // this follower's release time, as a share of the limiter's
        double weight;
        double release = 0.0;    // coefficient for the follower's release time
        double envelope = 0.0;
    };

    void processDsp(double** channels, int samples) override;
    void oversampleSetup() override { followerRate = oversampledRate(); }
    void updateReleases();
    double coefficient(double milliseconds) const;

    double gain = 1.0;
    double attack = 0.0;    // attack coefficient; with 0, the followers rise at once
    double releaseMilliseconds = 500.0;
    double autoReleaseMilliseconds = 120.0;
    bool autoRelease = false;
    double tempo = std::numeric_limits<double>::quiet_NaN();
    double followerRate = 44100.0;    // Hz; a new rate only affects coefficients that are set later
    double heldGain = 1.0;            // lowest gain since the last getGainReductionDb
    std::array<Follower, 3> followers{{{0.25, 1.0}, {0.5, 0.3}, {1.0, 0.3}}};
};
