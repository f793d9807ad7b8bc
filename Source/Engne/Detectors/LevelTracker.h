#pragma once

#include <algorithm>
#include <array>
#include <vector>

// The highest magnitude of the last full period.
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
    double add(double magnitude)    // takes a magnitude, and returns the held peak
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

// The mean of the last values, as many as the window holds. `grow` never shortens the window after the first
// sound. Only `reserve` allocates.
class MeanWindow {
public:
    void reserve(double length);
    void grow(double length);
    void restart();    // starts from silence; `grow` has to follow
    size_t size() const { return shares.size(); }
    double change(double value);    // takes a value and returns by how much the mean moves

private:
    std::vector<double> shares;    // each value's part of the mean
    size_t newest = 0;
    bool begins = true;    // true while only silence has come
};

// Counts for how many samples the level has been rising and falling. A change of direction that is shorter
// than the shortest attack or release doesn't end a run.
struct ChargeCounter {
    long shortestAttack = 0;
    long shortestRelease = 0;

    bool charging = false;
    long attackSamples = 0;
    long releaseSamples = 0;
    long samples = 0;    // length of the last attack; grows on in short releases, and while the level rests

    // Takes the distance from the level to its input, and returns whether the level last moved up.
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

// The state of the follower types without a detector object: up to six levels in a row, of which each follows
// the one before it. A coefficient is the share of the distance between a level and its input that is left
// after a sample, from 0 to 1.
struct LevelTracker {
    static constexpr int mostStages = 6;

    double attack = 0;           // coefficient for rising levels; for type 8, 1 minus the coefficient
    double release = 0;          // coefficient for falling levels
    double chargeRelease = 0;    // release coefficient of the first of several stages (types 32, 35, 37)
    double softness = 0;         // width of the knee between attack and release
    double overshoot = 0;
    double overshootCeiling = 1;

    int stageCount = 1;
    std::array<double, mostStages> stages{};
    bool rising = true;
    double lastInput = 0;

    HeldPeak heldPeak;
    MeanWindow window;
    ChargeCounter charge;
    double turnLevel = 0;    // level at the last change of direction

    double level() const { return stages[stageCount - 1]; }
    void restart();    // resets everything, and keeps only the memory of the window
};
