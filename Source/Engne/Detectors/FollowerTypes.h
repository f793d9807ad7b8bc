#pragma once

#include "CoreEvfb.h"
#include "LevelTracker.h"

#include <memory>
#include <span>

// How followers (CoreEnvf) of one type measure a level. Types 0 to 37 track the level themselves, in small
// batches of samples; types 38 to 57 have a detector object.
struct FollowerType {
    void (*detect)(LevelTracker&, std::span<const double>) = nullptr;    // tracks the level over a batch
    int stages = 0;                                                      // 0: the program sets the number

    std::unique_ptr<CoreEvfb> (*make)() = nullptr;
    double (*read)(CoreEvfb&) = nullptr;    // reads the detector's level

    // Factor from an attack or release time in the settings to the time constant.
    double timeFactor = 1;
    double (*attackCoefficient)(double samples) = nullptr;    // returns the coefficient for a time constant

    bool usesWindow = false;

    bool root = false;    // whether the level is the root of the tracked value
    double gain = 1;

    static constexpr int off = 9;                 // number of the type that measures nothing
    static const FollowerType& of(int number);    // returns type `off` for an unknown number
};
