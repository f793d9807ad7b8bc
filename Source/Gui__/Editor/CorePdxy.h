#pragma once

#include "CControl.h"
#include "CoreSkel.h"

// An XY pad: a handle whose place is the value of two sliders. Where the skin ties points of the pad to
// values of two more sliders, those follow the handle: they blend between the two nearest points.
//
// A drag tells the listener about the sliders, in the order X, Y, and then the two that follow. The handle
// itself moves when the engine's values come back.
class CorePdxy : public CView {
public:
    CorePdxy(const CorePdlc& pad, CControlListener* listener, CBitmap* handle, CBitmap* panel);

    void setvl(int axis, float value);    // the engine's value: 0 for X, else Y

    void draw(CDrawContext* context) override;
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseMoved(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseUp(const CPoint& where, long buttons) override;

private:
    struct Anchor {
        CPoint place;    // 0 to 1
        double a, b;
    };

    void hold(bool held);
    void mouse(const CPoint& where);
    void map__(const CPoint& place);
    void tell(CControl& slider, double value);

    CControlListener* const listener;
    CBitmap* const handle;
    const CRect area;       // of the handle's centre
    CControl x, y, a, b;    // they only carry a slider's number and value to the listener
    std::vector<Anchor> anchors;
    std::atomic<float> handleX = 0, handleY = 0;
    bool dragging = false;
};
