#pragma once

#include "CoreNode.h"

// What every kind of document can do: become text, and be read from it.
class CoreXmlb {
public:
    virtual ~CoreXmlb() = default;
    virtual CoreAnsx settc(bool indent = false, bool spaced = false) const = 0;
    virtual CoreNode* getfc(const CoreAnsx& text) = 0;
    virtual void setrt(CoreNode node) = 0;
};
