#pragma once

#include "Controls.h"

#include <array>

// A knob with up to 20 graphics, of which it shows one. Each graphic is a strip with any number of images.
class CoreMakb : public CAnimKnob {
public:
    static constexpr int graphicsAtMost = 20;

    // Makes a knob with `strip` as graphic 0. All strips must exist as long as the knob.
    CoreMakb(const CRect& size, CControlListener* listener, long tag, CBitmap* strip);

    void addel(CBitmap* strip, uint8_t graphic);    // adds a graphic, 1 to 19
    // Shows a graphic. Returns false if it is shown already. Graphics that were never added look like graphic
    // 0.
    bool setgr(uint8_t graphic);
    // Sets the number of positions that the mouse wheel can reach. If `detents` is below 1, this is the
    // number of images in graphic 0.
    void setwh(int detents);

private:
    std::array<CBitmap*, graphicsAtMost> graphics;
    std::atomic<uint8_t> current = 0;
    const int imageCount;    // number of images in graphic 0
};
