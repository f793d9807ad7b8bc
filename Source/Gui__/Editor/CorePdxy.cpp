#include "CorePdxy.h"

#include <algorithm>
#include <cmath>

namespace {

// Returns the area of the view: the pad, and half a handle more on each side, as only the handle's centre
// stays in the pad.
CRect viewOf(const SkinArea& area, const CBitmap& handle)
{
    const int halfWidth = static_cast<int>(handle.getWidth()) / 2,
              halfHeight = static_cast<int>(handle.getHeight()) / 2;
    return CRect(area.left - halfWidth, area.top - halfHeight, area.right + halfWidth,
                 area.bottom + halfHeight);
}

double share(double way, double whole)
{
    return std::max(std::min(way / whole, 1.0), 0.0);
}

}

CorePdxy::CorePdxy(const CorePdlc& pad, CControlListener* listener, CBitmap* handle, CBitmap* panel)
    : CView(viewOf(pad.area, *handle)), listener(listener), handle(handle),
      area(pad.area.left, pad.area.top, pad.area.right, pad.area.bottom), x({}, listener, pad.sliderX),
      y({}, listener, pad.sliderY), a({}, listener, pad.mapSliderX), b({}, listener, pad.mapSliderY)
{
    setBackground(panel);
    if (pad.anchors.empty())
        return;
    anchors = {{{0, 0}, 0, 0}, {{0, 1}, 0, 1}, {{1, 0}, 1, 0}, {{1, 1}, 1, 1}};
    for (const MAPLOC& point : pad.anchors)
        anchors.push_back({{(point.x - area.left) / area.getWidth(), (point.y - area.top) / area.getHeight()},
                           point.controlX,
                           point.controlY});
}

void CorePdxy::setvl(int axis, float value)
{
    std::atomic<float>& place = axis == 0 ? handleX : handleY;
    if (place.exchange(value) != value)
        setDirty();
}

void CorePdxy::draw(CDrawContext* context)
{
    const CRect size = getViewSize();
    if (const CBitmap* panel = getBackground())
        panel->draw(context, size, {size.left, size.top});

    const double middleX = area.left + std::floor(handleX * area.getWidth());
    const double middleY = area.top + std::floor(handleY * area.getHeight());
    const double halfWidth = handle->getWidth() / 2, halfHeight = handle->getHeight() / 2;
    handle->draw(context,
                 {middleX - halfWidth, middleY - halfHeight, middleX + halfWidth, middleY + halfHeight});
}

// Mouse events. The pad reports each press as not handled, so that the view below also gets the press. The
// frame still sends the following moves and the release to the pad.

CMouseEventResult CorePdxy::onMouseDown(const CPoint& where, long buttons)
{
    if (buttons & kLButton) {
        hold(true);
        mouse(where);
    }
    return kMouseEventNotImplemented;
}

CMouseEventResult CorePdxy::onMouseMoved(const CPoint& where, long buttons)
{
    if (dragging && (buttons & kMouseButtons) != kLButton)    // another button ends the drag
        hold(false);
    if (dragging)
        mouse(where);
    return kMouseEventNotImplemented;
}

CMouseEventResult CorePdxy::onMouseUp(const CPoint&, long)
{
    hold(false);
    return kMouseEventNotImplemented;
}

void CorePdxy::hold(bool held)
{
    dragging = held;
    const auto tellOf = [held](CControl& slider) { held ? slider.beginEdit() : slider.endEdit(); };
    tellOf(x);
    tellOf(y);
    if (!anchors.empty()) {
        tellOf(a);
        tellOf(b);
    }
}

void CorePdxy::mouse(const CPoint& where)
{
    tell(x, share(where.x - area.left, area.getWidth()));
    tell(y, share(where.y - area.top, area.getHeight()));
    if (!anchors.empty())
        map__({x.getValue(), y.getValue()});
}

void CorePdxy::tell(CControl& slider, double value)
{
    slider.setValue(std::isnormal(static_cast<float>(value)) ? static_cast<float>(value) : 0);
    listener->valueChanged(&slider);
}

// Blends the values of the two nearest anchors. The nearer an anchor is to the handle, the greater its
// weight.
void CorePdxy::map__(const CPoint& place)
{
    struct Near {
        const Anchor* anchor = nullptr;
        double distance = 0;    // squared distance
    } nearest, second;
    for (const Anchor& anchor : anchors) {
        const double wayX = place.x - anchor.place.x, wayY = place.y - anchor.place.y;
        const Near found{&anchor, wayX * wayX + wayY * wayY};
        if (!nearest.anchor || found.distance < nearest.distance)
            second = std::exchange(nearest, found);
        else if (!second.anchor || found.distance < second.distance)
            second = found;
    }

    const double near = std::sqrt(nearest.distance), far = std::sqrt(second.distance);
    const double weight = near > 0 ? near / (near + far) : 0;    // weight of the second anchor, 0 to 0.5
    tell(a, std::lerp(nearest.anchor->a, second.anchor->a, weight));
    tell(b, std::lerp(nearest.anchor->b, second.anchor->b, weight));
}
