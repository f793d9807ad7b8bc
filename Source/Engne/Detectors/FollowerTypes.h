#pragma once

#include "CoreEvfb.h"
#include "LevelTracker.h"

#include <memory>
#include <span>

// What makes one follower type different from the others. The types from 0 to 37 track the level themselves,
// in small batches of samples; those from 38 to 57 have a detector object.
struct FollowerType {
    void (*detect)(LevelTracker&, std::span<const double>) = nullptr;
    int stages = 0;    // 0: as many as the program says

    std::unique_ptr<CoreEvfb> (*make)() = nullptr;
    double (*read)(CoreEvfb&) = nullptr;

    double timeFactor = 1;    // from a time as it is given to the time constant
    double (*attackCoefficient)(double samples) = nullptr;

    bool usesWindow = false;

    bool root = false;    // the level is the root of what was tracked
    double gain = 1;

    static constexpr int off = 9;                 // the type of a follower that doesn't run
    static const FollowerType& of(int number);    // as if off for an unknown one
};
