#pragma once

#include "CoreAnsx.h"

// "No value" is the text "0" in the whole house, and an empty text holds none either.
inline bool hasValue(const CoreAnsx& text)
{
    return text != "" && text != "0";
}
