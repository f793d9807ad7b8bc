#include "CoreMbit.h"

#include <algorithm>

CoreMbit::CoreMbit(int count, CoreSptr<CoreFrme> frame) : frame(std::move(frame)), lights(count) {}

void CoreMbit::addel(int light, long tag, const CPoint& place, CBitmap* picture)
{
    const double width = picture->getWidth();
    const double height = std::max(1.0, picture->getHeight());
    const CRect size{place.x, place.y, place.x + width, place.y + height};
    lights[light] = {std::make_unique<CMovieBitmap>(size, nullptr, tag, picture), picture};

    if (first < 0)
        first = light;
    const CRect stack = lights[first].view->getViewSize();
    stacked = stacked && place == CPoint{stack.left, stack.top};
}

void CoreMbit::addes(int imageCount, long tag, const CPoint& place, CBitmap* strip, bool invertedValue)
{
    const int imageHeight = static_cast<int>(strip->getHeight()) / imageCount;
    const CRect size{place.x, place.y, place.x + strip->getWidth(), place.y + imageHeight};
    lights[0] = {std::make_unique<CMovieBitmap>(size, nullptr, tag, imageCount, imageHeight, strip), strip};
    first = 0;
    frame->addView(lights[0].view.get());
    inverted = invertedValue;
    halfImage = 0.5 / imageCount;
}

bool CoreMbit::setvl(double wanted)
{
    if (!(wanted < value || wanted > value))    // NaN is treated as no change
        return false;
    value = wanted;
    if (lights.size() == 1) {
        lights[0].view->setValue(static_cast<float>(inverted ? 1 - value - halfImage : value));
        return !inverted;
    }
    if (lights.empty())
        return false;

    const int light = lightFor(value);
    if (light != lit) {
        if (!stacked && lit >= 0)
            frame->removeView(lights[lit].view.get(), false);
        show_(light);
        lit = light;
    }
    return false;
}

// Returns the light that shows a value. The lights divide the range from 0 to 1 into equal parts.
int CoreMbit::lightFor(double value) const
{
    const int count = getel();
    const int light = static_cast<int>(std::clamp(value * count, 0.0, count - 1.0));
    const bool roundedDown = light + 1 < count && (light + 1.0) / count <= value;
    return roundedDown ? light + 1 : light;
}

double CoreMbit::getvl() const
{
    return lights.size() == 1 ? lights[0].view->getValue() : value;
}

void CoreMbit::show_(int light)
{
    CMovieBitmap& view = *lights[stacked ? first : light].view;
    view.setBackground(lights[light].picture);
    frame->addView(&view);    // does nothing if the frame has the view already
}

void CoreMbit::readd()
{
    for (const Light& light : lights)
        frame->bringToFront(light.view.get());
}
