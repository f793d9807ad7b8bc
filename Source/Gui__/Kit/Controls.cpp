#include "Controls.h"

#include "AEffGUIEditor.h"
#include "CFrame.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Returns where in a strip of `count` images the image for the value begins.
double imageTop(float value, long count, double height)
{
    return std::floor((count - 1) * static_cast<double>(value) + 0.5) * height;
}

long imagesIn(const CBitmap& strip, double height)
{
    return height > 0 ? std::max(1L, static_cast<long>(strip.getHeight() / height)) : 1;
}

}

CMovieBitmap::CMovieBitmap(const CRect& size, CControlListener* listener, long tag, long imageCount,
                           double imageHeight, CBitmap* background, const CPoint& offset)
    : CControl(size, listener, tag, background), imageCount(imageCount), imageHeight(imageHeight),
      offset(offset)
{
}

CMovieBitmap::CMovieBitmap(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
                           const CPoint& offset)
    : CControl(size, listener, tag, background), offset(offset)
{
}

void CMovieBitmap::draw(CDrawContext* context)
{
    const CBitmap* strip = getBackground();
    if (!strip)
        return;
    CRect size = getViewSize();
    double height = imageCount ? imageHeight : size.getHeight();
    long count = imageCount ? imageCount : imagesIn(*strip, height);
    strip->draw(context, size, {offset.x, offset.y + imageTop(getValue(), count, height)});
}

CMouseEventResult CDragControl::onMouseDown(const CPoint& where, long buttons)
{
    if (!(buttons & kLButton))
        return kMouseEventNotImplemented;
    beginEdit();
    if (holdsModifier(buttons, kDefaultValueModifier))
        changeTo(getDefaultValue());
    dragPoint = where;
    dragValue = getValue();
    return kMouseEventHandled;
}

CMouseEventResult CDragControl::onMouseMoved(const CPoint& where, long buttons)
{
    if (!hasMouse())
        return kMouseEventNotImplemented;
    double way = dragged(dragPoint, where);
    dragPoint = where;
    if (way != 0) {
        dragValue += holdsModifier(buttons, kZoomModifier) ? way / 10 : way;
        changeTo(dragValue);
    }
    return kMouseEventHandled;
}

CMouseEventResult CDragControl::onMouseUp(const CPoint&, long)
{
    if (!hasMouse())
        return kMouseEventNotImplemented;
    endEdit();
    return kMouseEventHandled;
}

bool CDragControl::onWheel(const CPoint&, float distance, long buttons)
{
    const float notch = distance * wheelIncrement,
                way = holdsModifier(buttons, kZoomModifier) ? notch / 10 : notch;
    beginEdit();
    dragValue += way;    // a drag in progress continues from the new value
    changeTo(getValue() + way);
    turnEnds = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
    return true;
}

void CDragControl::idle()
{
    if (!turnEnds || std::chrono::steady_clock::now() < *turnEnds)
        return;
    turnEnds.reset();
    if (!hasMouse())    // during a drag, onMouseUp ends the edit
        endEdit();
}

CAnimKnob::CAnimKnob(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
                     const CPoint&)
    : CDragControl(size, listener, tag, background)
{
}

void CAnimKnob::draw(CDrawContext* context)
{
    const CBitmap* strip = getBackground();
    if (!strip)
        return;
    CRect size = getViewSize();
    double height = size.getHeight();
    strip->draw(context, size, {0, imageTop(getValue(), imagesIn(*strip, height), height)});
}

double CAnimKnob::dragged(const CPoint& from, const CPoint& to) const
{
    constexpr double pixelsForAll = 200, turnForAll = 1.5 * std::numbers::pi;

    const CFrame* frame = getFrame();    // null if another thread has just removed the knob
    const AEffGUIEditor* editor = frame ? frame->getEditor() : nullptr;
    if (!editor || editor->getKnobMode() != AEffGUIEditor::relativeCircular)
        return (from.y - to.y) / pixelsForAll;

    CRect size = getViewSize();
    double middleX = (size.left + size.right) / 2, middleY = (size.top + size.bottom) / 2;
    double turn = std::atan2(to.y - middleY, to.x - middleX) - std::atan2(from.y - middleY, from.x - middleX);
    return std::remainder(turn, 2 * std::numbers::pi) / turnForAll;
}

CKickButton::CKickButton(const CRect& size, CControlListener* listener, long tag, double imageHeight,
                         CBitmap* background, const CPoint& offset)
    : CControl(size, listener, tag, background), imageHeight(imageHeight), offset(offset)
{
}

void CKickButton::draw(CDrawContext* context)
{
    bool pressed = hasMouse() && pointerInside;
    if (const CBitmap* images = getBackground())
        images->draw(context, getViewSize(), {offset.x, offset.y + (pressed ? imageHeight : 0)});
}

CMouseEventResult CKickButton::onMouseDown(const CPoint&, long buttons)
{
    if (!(buttons & kLButton))
        return kMouseEventNotImplemented;
    pointerInside = true;
    setDirty();
    return kMouseEventHandled;
}

CMouseEventResult CKickButton::onMouseMoved(const CPoint& where, long)
{
    if (!hasMouse())
        return kMouseEventNotImplemented;
    bool inside = getViewSize().contains(where);
    if (pointerInside.exchange(inside) != inside)
        setDirty();
    return kMouseEventHandled;
}

CMouseEventResult CKickButton::onMouseUp(const CPoint& where, long)
{
    if (!hasMouse())
        return kMouseEventNotImplemented;
    pointerInside = false;
    setDirty();
    if (getViewSize().contains(where))
        for (float value : {1, 0}) {
            setValue(value);
            if (getListener())
                getListener()->valueChanged(this);
        }
    return kMouseEventHandled;
}

CSlider::CSlider(const CRect& size, CControlListener* listener, long tag, long minimumPosition,
                 long maximumPosition, CBitmap* handle, CBitmap* background, const CPoint& offset,
                 bool horizontal, bool zeroAtMinimum)
    : CDragControl(size, listener, tag, background), minimumPosition(minimumPosition),
      travel(maximumPosition - minimumPosition), handle(handle), offset(offset), horizontal(horizontal),
      zeroAtMinimum(zeroAtMinimum)
{
    if (handle)
        handle->remember();
}

CSlider::~CSlider()
{
    if (handle)
        handle->forget();
}

void CSlider::draw(CDrawContext* context)
{
    CRect size = getViewSize();
    if (const CBitmap* panel = getBackground())
        panel->draw(context, size, offset);
    if (!handle)
        return;

    double value = getValue(), position = minimumPosition + travel * (zeroAtMinimum ? value : 1 - value);
    CRect place = horizontal ? CRect{position, size.top, position + handle->getWidth(), size.bottom}
                             : CRect{size.left, position, size.right, position + handle->getHeight()};
    handle->draw(context, place);
}

double CSlider::dragged(const CPoint& from, const CPoint& to) const
{
    if (travel == 0)
        return 0;
    double way = (horizontal ? to.x - from.x : to.y - from.y) / travel;
    return zeroAtMinimum ? way : -way;
}
