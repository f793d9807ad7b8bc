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
    kMouseButtons = kLButton | kMButton | kRButton | kButton4 | kButton5    // 0x30E
};

enum CMouseWheelAxis { kMouseWheelAxisX, kMouseWheelAxisY };

enum CMouseEventResult {
    kMouseEventNotImplemented,    // the view below may have it
    kMouseEventHandled            // after a press: the view gets all moves until the release
};

// A rectangle of the frame that draws itself and hears of the mouse. It is created and deleted under the UI
// lock (AEffGUIEditor.h). Any thread may change its size and background, and ask for painting.
class CView : public CBaseObject {
public:
    explicit CView(const CRect& size);
    CView(const CView& other);    // on no frame
    ~CView() override;            // takes itself off its frame

    CRect getViewSize() const;
    virtual void setViewSize(const CRect& size, bool invalid = true);    // invalid: paint both places

    CBitmap* getBackground() const { return background; }
    virtual void setBackground(CBitmap* bitmap);    // remembered while it is shown; may be none

    void setDirty(bool dirty = true);    // paint it soon; false has nothing to undo
    void setWantsFocus(bool) {}          // keys go to who captures them, never to a view
    CFrame* getFrame() const { return frame; }

    virtual void draw(CDrawContext* context);    // the background

    virtual CMouseEventResult onMouseDown(const CPoint& where, long buttons);
    virtual CMouseEventResult onMouseMoved(const CPoint& where, long buttons);
    virtual CMouseEventResult onMouseUp(const CPoint& where, long buttons);

    // True: the view took it. A turn of the wheel comes to the first, which passes vertical ones on.
    virtual bool onWheel(const CPoint& where, CMouseWheelAxis axis, float distance, long buttons);
    virtual bool onWheel(const CPoint& where, float distance, long buttons);

    virtual void idle() {}    // 30 times a second, under the UI lock

    bool isTypeOf(std::string_view name) const override
    {
        return name == "CView" || CBaseObject::isTypeOf(name);
    }

protected:
    bool hasMouse() const;    // it took the press, and the button is still held

private:
    friend class CFrame;

    std::atomic<double> left, top, right, bottom;
    std::atomic<CBitmap*> background = nullptr;
    std::atomic<CFrame*> frame = nullptr;
};
