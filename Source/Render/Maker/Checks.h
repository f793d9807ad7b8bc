#pragma once

#include "MeasuredDevice.h"

// What the builder takes as well as it can, makers want to hear about. These throw a text that tells them
// what is wrong with their files.

// A document that names a file for each number, by level.
struct NumberRange {
    double lowest, highest;
};
void checkNumbers(const CoreAnsx& document, NumberRange levels, NumberRange numbers);

// Has the recording each level of the tone, where the tone has it? Says also when it is clipped, or the
// bursts are too short, which is no reason to stop.
void checkRecording(const CoreAnsx& path, CoreEnvu::CoreEnlc tone);
