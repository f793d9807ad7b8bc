#include "Limiter.h"

#include "Numerics.h"

#include <algorithm>

void Limiter::setGain(double decibels)
{
    gain = gainOf(decibels);
}

void Limiter::setAttackTime(double milliseconds)
{
    attack = coefficient(milliseconds);
}

void Limiter::setReleaseTime(double milliseconds)
{
    releaseMilliseconds = milliseconds;
    if (!autoRelease)
        updateReleases();
}

void Limiter::setTempo(double beatsPerMinute)
{
    if (!(beatsPerMinute > 0.0) || beatsPerMinute == tempo)
        return;

    tempo = beatsPerMinute;
    autoReleaseMilliseconds = 60000.0 / beatsPerMinute * 0.25;
    if (autoRelease)
        updateReleases();
}

void Limiter::setAutoRelease(bool on)
{
    autoRelease = on;
    updateReleases();
}

void Limiter::updateReleases()
{
    const double milliseconds = autoRelease ? autoReleaseMilliseconds : releaseMilliseconds;
    for (Follower& follower : followers)
        follower.release = coefficient(follower.releaseShare * milliseconds);
}

// Returns the coefficient with which a follower covers 99 % of a step in the given time.
double Limiter::coefficient(double milliseconds) const
{
    const double samples = followerRate * milliseconds * 0.001;
    return samples > 0.0 ? std::pow(0.01, 1.0 / samples) : 0.0;
}

double Limiter::getGainReductionDb()
{
    const double decibels = std::log(heldGain) * 8.685889638065037;
    heldGain = 1.0;
    return decibels;
}

void Limiter::processDsp(double** channels, int samples)
{
    double* const left = channels[0];
    double* const right = channels[channelsInUse() > 1 ? 1 : 0];

    for (int i = 0; i < samples; ++i) {
        const double drivenLeft = finiteOrZero(left[i] * gain);
        const double drivenRight = finiteOrZero(right[i] * gain);
        const double peak = std::max(std::abs(drivenLeft), std::abs(drivenRight));

        double level = 1.0;
        for (Follower& follower : followers) {
            const double kept = peak <= follower.envelope ? follower.release : attack;
            follower.envelope = follower.envelope * kept + (1.0 - kept) * peak;
            level = std::max(level, follower.weight * follower.envelope);
        }

        const double reduction = 1.0 / level;
        left[i] = drivenLeft * reduction;
        right[i] = drivenRight * reduction;
        heldGain = std::min(heldGain, reduction);
    }
}
