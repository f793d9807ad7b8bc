#pragma once

#include "CControl.h"
#include "CoreSkel.h"

// An XY pad: a handle whose position sets two sliders. The skin may define anchors: points of the pad with
// values for two further sliders. In that case, the pad's corners are anchors, too. The two further sliders
// get a blend of the values of the two anchors that are nearest to the handle.
//
// A drag calls the listener for each slider: X, Y, then the two further sliders. The handle itself only moves
// when setvl receives the engine's new values.
class CorePdxy : public CView {
public:
    CorePdxy(const CorePdlc& pad, CControlListener* listener, CBitmap* handle, CBitmap* panel);

    void setvl(int axis, float value);    // moves the handle to the engine's value; axis 0 is X, 1 is Y

    void draw(CDrawContext* context) override;
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseMoved(const CPoint& where, long buttons) override;
    CMouseEventResult onMouseUp(const CPoint& where, long buttons) override;

private:
    struct Anchor {
        CPoint place;    // place on the pad, 0 to 1
        double a, b;     // values of the sliders `a` and `b` at this place
    };

    void hold(bool held);
    void mouse(const CPoint& where);
    void map__(const CPoint& place);    // sets the sliders `a` and `b` from the nearest anchors
    void tell(CControl& slider, double value);

    CControlListener* const listener;
    CBitmap* const handle;
    const CRect area;       // area in which the handle's centre moves
    CControl x, y, a, b;    // invisible controls that pass a slider's number and value to the listener
    std::vector<Anchor> anchors;
    std::atomic<float> handleX = 0, handleY = 0;
    bool dragging = false;
};
