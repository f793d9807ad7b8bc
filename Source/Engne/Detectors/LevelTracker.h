#pragma once

#include <algorithm>
#include <array>
#include <vector>

// The highest magnitude in the last full period of `period` samples.
struct HeldPeak {
    int period = 1;
    int samplesLeft = 1;
    double highest = 0;
    double held = 0;

    void holdFor(int samples)
    {
        period = samples;
        samplesLeft = std::min(samplesLeft, period);
    }
    double add(double magnitude)
    {
        if (--samplesLeft == 0) {
            samplesLeft = period;
            held = highest;
            highest = 0;
        }
        highest = std::max(magnitude, highest);
        return held;
    }
};

// The mean of the latest values, over a window of variable length. Before the first value other than 0,
// `grow` can also shorten the window. Only `reserve` allocates memory.
class MeanWindow {
public:
    void reserve(double length);
    void grow(double length);
    void restart();    // empties the window; `grow` must be called before `change`
    size_t size() const { return shares.size(); }
    double change(double value);    // adds a value, and returns the change of the mean

private:
    std::vector<double> shares;    // each value's part of the mean
    size_t newest = 0;
    bool begins = true;    // true until the first value other than 0
};

// Counts for how many samples the level rises and falls. `attackSamples` restarts only after `releaseSamples`
// has exceeded `shortestRelease`, and vice versa.
struct ChargeCounter {
    long shortestAttack = 0;
    long shortestRelease = 0;

    bool charging = false;
    long attackSamples = 0;
    long releaseSamples = 0;
    // Length of the last attack. It also grows at a constant level, and during the first `shortestRelease`
    // samples of a release.
    long samples = 0;

    // Counts a sample: `distance` is above 0 if the level rises, and below 0 if it falls. Returns whether the
    // last change was a rise.
    bool step(double distance)
    {
        if (distance > 0) {
            if (charging)
                ++attackSamples;
            else if (releaseSamples > shortestRelease)
                attackSamples = 0;
            charging = true;
            if (attackSamples > shortestAttack)
                samples = attackSamples;
            else if (releaseSamples < shortestRelease)
                ++samples;
        } else if (distance < 0) {
            if (!charging)
                ++releaseSamples;
            else if (attackSamples > shortestAttack)
                releaseSamples = 0;
            charging = false;
            if (releaseSamples < shortestRelease)
                ++samples;
        } else {
            ++samples;
        }
        return charging;
    }
};

// The state of the follower types without a detector object: the levels of up to six smoothing stages in
// series. With a coefficient c, from 0 to 1, each sample changes a level to c * level + (1 - c) * input.
struct LevelTracker {
    static constexpr int mostStages = 6;

    double attack = 0;           // coefficient for rising levels; for type 8, 1 minus the coefficient
    double release = 0;          // coefficient for falling levels
    double chargeRelease = 0;    // release coefficient of the first of several stages (types 32, 35, 37)
    double softness = 0;         // width of the transition from attack to release
    double overshoot = 0;
    double overshootCeiling = 1;

    int stageCount = 1;
    std::array<double, mostStages> stages{};
    bool rising = true;
    double lastInput = 0;

    HeldPeak heldPeak;
    MeanWindow window;
    ChargeCounter charge;
    double turnLevel = 0;    // level at the last change between rising and falling

    double level() const { return stages[stageCount - 1]; }
    void restart();    // resets everything, but keeps the window's allocated memory
};
