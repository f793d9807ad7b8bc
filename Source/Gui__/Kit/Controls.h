#pragma once

#include "CControl.h"

#include <chrono>
#include <optional>

// Shows one of several images. The images have the same height, and are one below the other in the
// background. The value 0 shows the topmost image. Clicks are passed to the view behind this one.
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

// Base of knobs and sliders: a control that the user drags, or turns with the mouse wheel. If setValue is
// called during a drag, the drag ignores the new value, and continues from its own.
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
    // Time at which an edit with the wheel ends, unless the wheel is turned again.
    std::optional<std::chrono::steady_clock::time_point> turnEnds;
};

// A knob. Its background is a column of images, each as high as the view. The constructor ignores `offset`.
// Dragging up by 200 pixels covers the whole range. In the relative circular mode, the knob follows the
// pointer around the knob's centre.
class CAnimKnob : public CDragControl {
public:
    CAnimKnob(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
              const CPoint& offset = {});

    void draw(CDrawContext* context) override;

protected:
    double dragged(const CPoint& from, const CPoint& to) const override;
};

// A push button. Its background bitmap has the released image above the pressed image. A click calls the
// listener twice when the button is released, with the value 1 and then 0. A release outside the button
// doesn't call the listener.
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

// Flags for the end at which a slider's value is 0: left or bottom. Without them, it is right or top.
enum CSliderStyle : long { kLeft = 8, kBottom = 64 };

// Base of the vertical and the horizontal slider. The minimum and the maximum position are frame coordinates
// of the handle's top edge, or of its left edge if the slider is horizontal. The background is the picture of
// the whole panel, in which the part under the slider begins at `offset`.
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
