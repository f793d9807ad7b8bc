#pragma once

#include <cstdint>

struct ERect {
    int16_t top = 0, left = 0, bottom = 0, right = 0;
};

// The editor of an effect. The effect forwards the host's editor calls to it (see AudioEffect::setEditor).
class AEffEditor {
public:
    virtual ~AEffEditor() = default;

    virtual bool getRect(ERect** rectangle) = 0;    // the rectangle is valid as long as the editor exists
    virtual bool open(void* parentWindow) = 0;
    virtual void close() = 0;
    virtual void idle() = 0;
    virtual bool setKnobMode(int) { return false; }    // mode: 0 circular, 1 relative circular, 2 linear
};
