#pragma once

#include "CoreNode.h"
#include "CoreSkmo.h"

#include <vector>

// An element of a skin file, or none: then all that is asked of it is absent, too. An element without content
// or with the value "0" is absent. Whoever reads a value says what it is when it's absent.
class SkinElement {
public:
    SkinElement(const CoreNode* node) : node(node) {}

    explicit operator bool() const { return node; }
    SkinElement operator[](const CoreAnsx& name) const { return has(name) ? node->getcd(name) : nullptr; }
    bool has(const CoreAnsx& name) const { return node && node->exslc(name); }

    CoreAnsx text(const CoreAnsx& name, const CoreAnsx& absent = {}) const;
    bool flag(const CoreAnsx& name, bool absent = false) const;
    int whole(const CoreAnsx& name, int absent = 0) const;
    short number16(const CoreAnsx& name, short absent = 0) const;    // the low 16 bits
    double number(const CoreAnsx& name, double absent = 0) const;    // always finite

    // Pixels end at 32767, as windows do: places and sizes can be added.
    int pixels(const CoreAnsx& name, int absent = 0) const;
    SkinPoint point(const CoreAnsx& name) const;    // "LED" stands for "LEDX" and "LEDY"
    SkinArea area(const CoreAnsx& name) const;      // "SLIDER" stands for "SLIDERMINX" and so on

    // Elements that may stand there several times, in their order. Some must be spelt exactly so.
    std::vector<SkinElement> all(const CoreAnsx& name) const;
    std::vector<SkinElement> allExactly(const CoreAnsx& name) const;
    std::vector<short> numbersExactly(const CoreAnsx& name) const;    // without those that hold nothing

private:
    const CoreNode* node;
};
