#include "CoreMakb.h"

#include <algorithm>

CoreMakb::CoreMakb(const CRect& size, CControlListener* listener, long tag, CBitmap* strip)
    : CAnimKnob(size, listener, tag, strip),
      imageCount(size.getHeight() > 0 ? static_cast<int>(strip->getHeight() / size.getHeight()) : 1)
{
    graphics.fill(strip);
}

void CoreMakb::addel(CBitmap* strip, uint8_t graphic)
{
    graphics[graphic] = strip;
}

bool CoreMakb::setgr(uint8_t graphic)
{
    if (graphic == current)
        return false;
    current = graphic;
    setBackground(graphics[graphic]);
    return true;
}

void CoreMakb::setwh(int detents)
{
    setWheelInc(1.0f / static_cast<float>(std::max((detents > 0 ? detents : imageCount) - 1, 1)));
}
