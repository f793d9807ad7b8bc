#pragma once

#include "CControl.h"

#include <chrono>
#include <optional>

// Shows one of the equally high images that stand in its background from the top, for the value 0 the first.
// Clicks fall through to what lies below.
class CMovieBitmap : public CControl {
public:
    CMovieBitmap(const CRect& size, CControlListener* listener, long tag, long imageCount, double imageHeight,
                 CBitmap* background, const CPoint& offset = {});
    // Images as high as the view, as many as the background holds.
    CMovieBitmap(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
                 const CPoint& offset = {});

    void draw(CDrawContext* context) override;

private:
    long imageCount = 0;    // 0: as many as the background holds
    double imageHeight = 0;
    CPoint offset;
};

// What the hand turns or pushes. A drag counts from where it began, whatever is shown meanwhile.
class CDragControl : public CControl {
public:
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseMoved(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseUp(const CPoint& where, long buttons) override;
    using CControl::onWheel;
    bool onWheel(const CPoint& where, float distance, long buttons) override;
    void idle() override;

    void setWheelInc(float increment) { wheelIncrement = increment; }    // how far one notch goes
    float getWheelInc() const { return wheelIncrement; }

protected:
    using CControl::CControl;
    virtual double dragged(const CPoint& from, const CPoint& to) const = 0;    // how far the value goes

private:
    std::atomic<float> wheelIncrement = 0.01f;
    CPoint dragPoint;
    double dragValue = 0;
    std::optional<std::chrono::steady_clock::time_point> turnEnds;    // if no notch of the wheel follows
};

// A knob. Its images are as high as itself, and as many as its background holds: the offset is not for them.
// A drag of 200 pixels up is the whole range; in the relative circular mode the hand turns it.
class CAnimKnob : public CDragControl {
public:
    CAnimKnob(const CRect& size, CControlListener* listener, long tag, CBitmap* background,
              const CPoint& offset = {});

    void draw(CDrawContext* context) override;

protected:
    double dragged(const CPoint& from, const CPoint& to) const override;
};

// A button that springs back. Its released image stands above the pressed one. A click is told twice, with 1
// and then with 0, both at the release; a release elsewhere tells nothing.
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

// Where a slider's value is 0; without it, at the other end.
enum CSliderStyle : long { kLeft = 8, kBottom = 64 };

// What both sliders do. The handle's top (left) edge runs from the minimum to the maximum position, in pixels
// of the frame. The background is the whole panel; from `offset` on it shows what lies under the slider.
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
