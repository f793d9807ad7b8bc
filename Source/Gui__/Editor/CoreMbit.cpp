#include "CoreMbit.h"

#include <algorithm>

CoreMbit::CoreMbit(int elementCount, CoreSptr<CoreFrme> frame)
    : frame(std::move(frame)), elements(elementCount)
{
}

void CoreMbit::addel(int element, long tag, const CPoint& place, CBitmap* picture)
{
    const double width = picture->getWidth();
    const double height = std::max(1.0, picture->getHeight());
    const CRect size{place.x, place.y, place.x + width, place.y + height};
    elements[element] = {std::make_unique<CMovieBitmap>(size, nullptr, tag, picture), picture};

    if (first < 0)
        first = element;
    const CRect stack = elements[first].view->getViewSize();
    stacked = stacked && place == CPoint{stack.left, stack.top};
}

void CoreMbit::addes(int imageCount, long tag, const CPoint& place, CBitmap* strip, bool invertedValue)
{
    const int imageHeight = static_cast<int>(strip->getHeight()) / imageCount;
    const CRect size{place.x, place.y, place.x + strip->getWidth(), place.y + imageHeight};
    elements[0] = {std::make_unique<CMovieBitmap>(size, nullptr, tag, imageCount, imageHeight, strip), strip};
    first = 0;
    frame->addView(elements[0].view.get());
    inverted = invertedValue;
    halfImage = 0.5 / imageCount;
}

bool CoreMbit::setvl(double wanted)
{
    if (!(wanted < value || wanted > value))    // NaN is treated as no change
        return false;
    value = wanted;
    if (elements.size() == 1) {
        elements[0].view->setValue(static_cast<float>(inverted ? 1 - value - halfImage : value));
        return !inverted;
    }
    if (elements.empty())
        return false;

    const int element = elementOf(value);
    if (element != lit) {
        if (!stacked && lit >= 0)
            frame->removeView(elements[lit].view.get(), false);
        show_(element);
        lit = element;
    }
    return false;
}

// Returns the element that shows a value. The elements divide the range from 0 to 1 into equal parts.
int CoreMbit::elementOf(double value) const
{
    const int count = getel();
    const int element = static_cast<int>(std::clamp(value * count, 0.0, count - 1.0));
    const bool roundedDown = element + 1 < count && (element + 1.0) / count <= value;
    return roundedDown ? element + 1 : element;
}

double CoreMbit::getvl() const
{
    return elements.size() == 1 ? elements[0].view->getValue() : value;
}

void CoreMbit::show_(int element)
{
    CMovieBitmap& view = *elements[stacked ? first : element].view;
    view.setBackground(elements[element].picture);
    frame->addView(&view);    // does nothing if the frame has the view already
}

void CoreMbit::readd()
{
    for (const Element& element : elements)
        frame->bringToFront(element.view.get());
}
