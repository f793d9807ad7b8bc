#pragma once

#include "MeasuredDevice.h"

// Checks of users' files, for mistakes that the builder would tolerate. They throw a text that says what is
// wrong.

struct NumberRange {
    double lowest, highest;
};
// Checks a document that names a file for each level. The levels must lie in the range `levels`, and the
// number in each file in the range `numbers`.
void checkNumbers(const CoreAnsx& document, NumberRange levels, NumberRange numbers);

// Checks whether the recording has all levels of the tone, each at its place. Only warns if the recording is
// clipped or the bursts are too short.
void checkRecording(const CoreAnsx& path, CoreEnvu::CoreEnlc tone);
