#pragma once

#include "CoreEvfb.h"
#include "LevelTracker.h"

#include <memory>
#include <span>

// How followers (CoreEnvf) of one type measure a level. Types 0 to 37 track the level themselves, in small
// batches of samples; types 38 to 57 have a detector object.
struct FollowerType {
    void (*detect)(LevelTracker&, std::span<const double>) = nullptr;    // tracks a batch
    int stages = 0;                                                      // 0: the program sets the number

    std::unique_ptr<CoreEvfb> (*make)() = nullptr;
    double (*read)(CoreEvfb&) = nullptr;    // reads the detector's level

    double timeFactor = 1;                                    // factor from a given time to the time constant
    double (*attackCoefficient)(double samples) = nullptr;    // returns the coefficient for a time constant

    bool usesWindow = false;

    bool root = false;    // the level is the root of the tracked value
    double gain = 1;

    static constexpr int off = 9;                 // the type of a follower that doesn't run
    static const FollowerType& of(int number);    // returns `off` for an unknown number
};
