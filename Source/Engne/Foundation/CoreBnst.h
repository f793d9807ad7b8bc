#pragma once

#include "Properties.h"

// The context of a property (see Properties.h). Mostly, `index` selects a unit, control, section or slot, and
// `subindex` a part of it, or -1 for no part.
struct CoreBnst {
    int index = 0;
    int subindex = -1;
};

// A context as an argument: engine.getbd(Property::position, At(control)).
class At : public CoreBnst {
public:
    explicit At(int index, int subindex = -1) : CoreBnst{index, subindex} {}
    operator const CoreBnst*() const { return this; }
};
