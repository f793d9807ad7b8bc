#pragma once

#include "MeasuredDevice.h"

// These functions check users' files for mistakes that the model builder would accept. They throw a text that
// describes the mistake.

struct NumberRange {
    double lowest, highest;
};
// Checks a document that lists levels, each with a file that contains a number. The levels must lie in the
// range `levels`, the numbers in the range `numbers`.
void checkNumbers(const CoreAnsx& document, NumberRange levels, NumberRange numbers);

// Checks the level, the start and the length of a recording of the test tone. Only warns if the recording is
// clipped or the bursts are too short.
void checkRecording(const CoreAnsx& path, CoreEnvu::CoreEnlc tone);
