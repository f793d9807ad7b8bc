#pragma once

#include "Properties.h"

// The context of a property (see Properties.h): the control, library slot or other object that it belongs to.
// For most properties, `index` is the object's number, and `subindex` selects a part of the object, or is -1.
struct CoreBnst {
    int index = 0;
    int subindex = -1;
};

// Makes a context within a call: engine.getbd(Property::position, At(control)).
class At : public CoreBnst {
public:
    explicit At(int index, int subindex = -1) : CoreBnst{index, subindex} {}
    operator const CoreBnst*() const { return this; }
};
