#pragma once

#include "Properties.h"

// What a property addresses: a unit, a control, a section, a slot; and a part of that.
struct CoreBnst {
    int index = 0;
    int subindex = -1;
};

// The same where it is asked: engine.getbd(Property::position, At(control)).
class At : public CoreBnst {
public:
    explicit At(int index, int subindex = -1) : CoreBnst{index, subindex} {}
    operator const CoreBnst*() const { return this; }
};
