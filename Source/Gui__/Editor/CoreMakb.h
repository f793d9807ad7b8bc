#pragma once

#include "Controls.h"

#include <array>

// A knob that can change its looks: it has up to 20 strips of images, of any length.
class CoreMakb : public CAnimKnob {
public:
    static constexpr int graphicsAtMost = 20;

    CoreMakb(const CRect& size, CControlListener* listener, long tag, CBitmap* strip);    // as graphic 0

    void addel(CBitmap* strip, uint8_t graphic);
    // Shows that one; false when it did already. One that was never added looks like graphic 0.
    bool setgr(uint8_t graphic);
    void setwh(int steps);    // a notch of the wheel is one step; below 1: one image of graphic 0

private:
    std::array<CBitmap*, graphicsAtMost> graphics;
    std::atomic<uint8_t> current = 0;
    const int imageCount;
};
