#pragma once

#include "CoreNode.h"
#include "CoreSkmo.h"

#include <map>
#include <set>
#include <vector>

// An element of a skin file. The element may be missing (null): then all its children are missing, too. A
// child without content, or with the value "0", is treated as missing. Operations that read a child's value
// return `absent` if the child is missing.
class SkinElement {
public:
    // Names that were looked up, for each element. Null stands for all missing elements.
    using LookUps = std::map<const CoreNode*, std::set<std::string>>;

    // `lookUps` may be null. If it isn't, each name that is looked up in this element, or in an element found
    // through it, is added to `lookUps`.
    SkinElement(const CoreNode* node, LookUps* lookUps = nullptr) : node(node), lookUps(lookUps) {}

    explicit operator bool() const { return node; }
    SkinElement operator[](const CoreAnsx& name) const;
    bool has(const CoreAnsx& name) const;

    CoreAnsx text(const CoreAnsx& name, const CoreAnsx& absent = {}) const;
    bool flag(const CoreAnsx& name, bool absent = false) const;
    int whole(const CoreAnsx& name, int absent = 0) const;
    short number16(const CoreAnsx& name, short absent = 0) const;    // returns the low 16 bits of the value
    double number(const CoreAnsx& name, double absent = 0) const;    // returns `absent` for infinity or NaN

    // Limits the value to ±32767, so that places and sizes can be added without overflow.
    int pixels(const CoreAnsx& name, int absent = 0) const;
    SkinPoint point(const CoreAnsx& name) const;    // reads "LEDX" and "LEDY" for the name "LED"
    SkinArea area(const CoreAnsx& name) const;      // reads "SLIDERMINX" and so on for "SLIDER"

    // Return all children with the name `name`, or the values of these children, in the file's order. Only
    // `all` ignores the letter case.
    std::vector<SkinElement> all(const CoreAnsx& name) const;
    std::vector<SkinElement> allExactly(const CoreAnsx& name) const;
    std::vector<short> numbersExactly(const CoreAnsx& name) const;    // skips empty elements

private:
    const CoreNode* toLookUp(const CoreAnsx& name) const;    // records the name, and returns the node

    const CoreNode* node;
    LookUps* lookUps;
};
