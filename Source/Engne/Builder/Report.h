#pragma once

#include "CoreAnsx.h"

// A number in a line that tells what was found.
inline CoreAnsx formatted(const char* format, double value)
{
    return CoreAnsx().sprintf(format, value);
}
