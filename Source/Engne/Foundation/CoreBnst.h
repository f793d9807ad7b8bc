#pragma once

#include "Properties.h"

// What a property addresses: a unit, a control, a section, a slot; and a part of that.
struct CoreBnst {
    int index = 0;
    int subindex = -1;
};
