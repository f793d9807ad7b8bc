#include "CControl.h"

#include <algorithm>
#include <utility>

std::atomic<long> CControl::kDefaultValueModifier = kControl;
std::atomic<long> CControl::kZoomModifier = kShift;

CControl::CControl(const CRect& size, CControlListener* listener, long tag, CBitmap* background)
    : CView(size), listener(listener), tag(tag)
{
    setBackground(background);
}

CControl::CControl(const CControl& other)
    : CView(other), listener(other.listener), tag(other.tag), value(other.getValue()),
      defaultValue(other.getDefaultValue())
{
}

void CControl::setValue(float wanted)
{
    float clamped = wanted > 0 ? std::min(wanted, 1.0f) : 0;    // NaN becomes 0
    if (value.exchange(clamped) != clamped)
        setDirty();
}

void CControl::changeTo(double wanted)
{
    float before = value;
    setValue(static_cast<float>(wanted));
    if (value != before && listener)
        listener->valueChanged(this);
}

void CControl::beginEdit()
{
    if (!std::exchange(isEdited, true) && listener)
        listener->controlBeginEdit(this);
}

void CControl::endEdit()
{
    if (std::exchange(isEdited, false) && listener)
        listener->controlEndEdit(this);
}

bool CControl::holdsModifier(long buttons, long modifier)
{
    return modifier > 0 && (buttons & modifier) == modifier;
}
