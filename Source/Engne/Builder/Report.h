#pragma once

#include "CoreAnsx.h"

// Returns a number as text for a report.
inline CoreAnsx formatted(const char* format, double value)
{
    return CoreAnsx().sprintf(format, value);
}
