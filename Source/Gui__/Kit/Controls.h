#pragma once

#include "CControl.h"

#include <chrono>
#include <optional>

// Shows one of several images. The images have the same height, and are one below the other in the
// background. The value 0 shows the topmost image. Clicks go on to the view below.
class CMovieBitmap : public CControl {
public:
    CMovieBitmap(const CRect& size, CControlListener* listener, long tag, long imageCount, double imageHeight,
                 CBitmap* background, const CPoint& offset = {});
    // The images are as high as the view, and as many as the background holds.
    CMovieBitmap(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
                 const CPoint& offset = {});

    void draw(CDrawContext* context) override;

private:
    long imageCount = 0;    // 0: as many as the background holds
    double imageHeight = 0;
    CPoint offset;    // place of the first image in the background
};

// Base of knobs and sliders: a control that is dragged, or moved with the wheel. A drag ignores values that
// are set meanwhile.
class CDragControl : public CControl {
public:
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseMoved(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseUp(const CPoint& where, long buttons) override;
    using CControl::onWheel;
    bool onWheel(const CPoint& where, float distance, long buttons) override;
    void idle() override;

    void setWheelInc(float increment) { wheelIncrement = increment; }    // sets the change of value per notch
    float getWheelInc() const { return wheelIncrement; }

protected:
    using CControl::CControl;
    // Returns the change of value for a drag from one point to another.
    virtual double dragged(const CPoint& from, const CPoint& to) const = 0;

private:
    std::atomic<float> wheelIncrement = 0.01f;
    CPoint dragPoint;
    double dragValue = 0;
    // Time at which an edit with the wheel ends, if no further notch comes.
    std::optional<std::chrono::steady_clock::time_point> turnEnds;
};

// A knob. Its images are as high as the view, and as many as the background holds; the offset is ignored. A
// drag of 200 pixels up is the whole range. In the relative circular mode, the knob follows the pointer
// around the knob's centre.
class CAnimKnob : public CDragControl {
public:
    CAnimKnob(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
              const CPoint& offset = {});

    void draw(CDrawContext* context) override;

protected:
    double dragged(const CPoint& from, const CPoint& to) const override;
};

// A push button. In the background, the released image is above the pressed image. A click calls the listener
// twice when the button is released, with the value 1 and then 0. A release outside the button doesn't call
// the listener.
class CKickButton : public CControl {
public:
    CKickButton(const CRect& size, CControlListener* listener, long tag, double imageHeight,
                CBitmap* background, const CPoint& offset = {});

    void draw(CDrawContext* context) override;
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseMoved(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseUp(const CPoint& where, long buttons) override;

private:
    double imageHeight;
    CPoint offset;
    std::atomic<bool> pointerInside = false;
};

// The end at which a slider's value is 0: left or bottom. Without the flag, it is the opposite end.
enum CSliderStyle : long { kLeft = 8, kBottom = 64 };

// Base of the vertical and the horizontal slider. The top edge (or the left edge) of the handle moves from
// the minimum to the maximum position, in pixels of the frame. The background is the picture of the whole
// panel, in which the part under the slider begins at `offset`.
class CSlider : public CDragControl {
public:
    ~CSlider() override;
    void draw(CDrawContext* context) override;

protected:
    CSlider(const CRect& size, CControlListener* listener, long tag, long minimumPosition,
            long maximumPosition, CBitmap* handle, CBitmap* background, const CPoint& offset, bool horizontal,
            bool zeroAtMinimum);
    double dragged(const CPoint& from, const CPoint& to) const override;

private:
    double minimumPosition, travel;
    CBitmap* handle;
    CPoint offset;
    bool horizontal, zeroAtMinimum;
};

class CVerticalSlider : public CSlider {
public:
    CVerticalSlider(const CRect& size, CControlListener* listener, long tag, long minimumPosition,
                    long maximumPosition, CBitmap* handle, CBitmap* background, const CPoint& offset = {},
                    long style = kBottom)
        : CSlider(size, listener, tag, minimumPosition, maximumPosition, handle, background, offset, false,
                  !(style & kBottom))
    {
    }
};

class CHorizontalSlider : public CSlider {
public:
    CHorizontalSlider(const CRect& size, CControlListener* listener, long tag, long minimumPosition,
                      long maximumPosition, CBitmap* handle, CBitmap* background, const CPoint& offset = {},
                      long style = kLeft)
        : CSlider(size, listener, tag, minimumPosition, maximumPosition, handle, background, offset, true,
                  style & kLeft)
    {
    }
};
