#pragma once

#include <cstdint>

struct ERect {
    int16_t top = 0, left = 0, bottom = 0, right = 0;
};

// An effect's own editor. The effect passes the host's editor calls on to the one that it was given.
class AEffEditor {
public:
    virtual ~AEffEditor() = default;

    virtual bool getRect(ERect** rectangle) = 0;    // valid as long as the editor
    virtual bool open(void* parentWindow) = 0;
    virtual void close() = 0;
    virtual void idle() = 0;
    virtual bool setKnobMode(int) { return false; }    // 0 circular, 1 relative circular, 2 linear
};
