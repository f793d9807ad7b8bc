#pragma once

#include "CBitmap.h"

class CFrame;

// The mouse buttons and modifier keys of an event, as bits of a long.
enum CButton : long {
    kLButton = 0x2,
    kMButton = 0x4,
    kRButton = 0x8,
    kShift = 0x10,
    kControl = 0x20,
    kAlt = 0x40,
    kButton4 = 0x100,
    kButton5 = 0x200,
    kMouseButtons = kLButton | kMButton | kRButton | kButton4 | kButton5
};

enum CMouseWheelAxis { kMouseWheelAxisX, kMouseWheelAxisY };

enum CMouseEventResult {
    kMouseEventNotImplemented,    // the event is passed to the view behind this one
    kMouseEventHandled            // after a press, the view gets all mouse moves until the release
};

// A rectangle of a frame that draws itself and gets mouse events. The caller must hold the UI lock
// (AEffGUIEditor.h) to delete a frame's view. Any thread may change a view's size and background, and mark
// the view for painting.
class CView : public CBaseObject {
public:
    explicit CView(const CRect& size);
    CView(const CView& other);    // the copy is in no frame
    ~CView() override;            // removes itself from its frame

    CRect getViewSize() const;
    // `invalid`: whether to mark the old and the new place for painting.
    virtual void setViewSize(const CRect& size, bool invalid = true);

    CBitmap* getBackground() const { return background; }
    virtual void setBackground(CBitmap* bitmap);    // keeps a reference to the bitmap; null: no background

    void setDirty(bool dirty = true);    // marks the view for painting; false does nothing
    void setWantsFocus(bool) {}          // does nothing: keys go to the receiver of CFrame::captureKeys
    CFrame* getFrame() const { return frame; }

    virtual void draw(CDrawContext* context);    // draws the background

    virtual CMouseEventResult onMouseDown(const CPoint& where, long buttons);
    virtual CMouseEventResult onMouseMoved(const CPoint& where, long buttons);
    virtual CMouseEventResult onMouseUp(const CPoint& where, long buttons);

    // Return whether the view has handled a turn of the mouse wheel. The frame calls the first operation,
    // which passes vertical turns to the second.
    virtual bool onWheel(const CPoint& where, CMouseWheelAxis axis, float distance, long buttons);
    virtual bool onWheel(const CPoint& where, float distance, long buttons);

    virtual void idle() {}    // called 30 times a second, and when the host idles; under the UI lock

    bool isTypeOf(std::string_view name) const override
    {
        return name == "CView" || CBaseObject::isTypeOf(name);
    }

protected:
    bool hasMouse() const;    // returns true while a press belongs to the view: from onMouseDown to onMouseUp

private:
    friend class CFrame;

    std::atomic<double> left, top, right, bottom;
    std::atomic<CBitmap*> background = nullptr;
    std::atomic<CFrame*> frame = nullptr;
};
