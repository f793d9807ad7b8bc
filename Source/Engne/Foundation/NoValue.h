#pragma once

#include "CoreAnsx.h"

// Returns whether a text holds a value: "0" and an empty text mean "no value".
inline bool hasValue(const CoreAnsx& text)
{
    return text != "" && text != "0";
}
