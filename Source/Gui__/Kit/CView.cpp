#include "CView.h"

#include "CFrame.h"

CView::CView(const CRect& size) : left(size.left), top(size.top), right(size.right), bottom(size.bottom) {}

CView::CView(const CView& other) : CView(other.getViewSize())
{
    setBackground(other.getBackground());
}

CView::~CView()
{
    if (CFrame* holder = frame)
        holder->removeView(this, false);
    if (CBitmap* shown = background)
        shown->forget();
}

CRect CView::getViewSize() const
{
    return {left, top, right, bottom};
}

void CView::setViewSize(const CRect& size, bool invalid)
{
    if (size == getViewSize())
        return;
    if (invalid)
        setDirty();
    left = size.left;
    top = size.top;
    right = size.right;
    bottom = size.bottom;
    if (invalid)
        setDirty();
}

void CView::setBackground(CBitmap* bitmap)
{
    if (bitmap)
        bitmap->remember();
    CBitmap* before = background.exchange(bitmap);
    if (before)
        before->forget();
    if (before != bitmap)
        setDirty();
}

void CView::setDirty(bool dirty)
{
    CFrame* holder = frame;
    if (dirty && holder)
        holder->invalidRect(getViewSize());
}

bool CView::hasMouse() const
{
    const CFrame* holder = frame;
    return holder && holder->mouseView == this;
}

void CView::draw(CDrawContext* context)
{
    if (const CBitmap* bitmap = background)
        bitmap->draw(context, getViewSize());
}

CMouseEventResult CView::onMouseDown(const CPoint&, long)
{
    return kMouseEventNotImplemented;
}

CMouseEventResult CView::onMouseMoved(const CPoint&, long)
{
    return kMouseEventNotImplemented;
}

CMouseEventResult CView::onMouseUp(const CPoint&, long)
{
    return kMouseEventNotImplemented;
}

bool CView::onWheel(const CPoint& where, CMouseWheelAxis axis, float distance, long buttons)
{
    return axis == kMouseWheelAxisY && onWheel(where, distance, buttons);
}

bool CView::onWheel(const CPoint&, float, long)
{
    return false;
}
