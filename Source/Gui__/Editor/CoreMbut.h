#pragma once

#include "Controls.h"
#include "CoreFrme.h"
#include "CoreSptr.h"

// A push button that shows whether a setting is on. It has a picture for off and a picture for on. In each
// picture, the released image is above the pressed image. If the pictures have different areas, there are
// two buttons, and the frame contains one of them at a time.
class CoreMbut {
public:
    explicit CoreMbut(CoreSptr<CoreFrme> frame);

    // The first call adds the picture for off, the second call the picture for on. With a single picture, the
    // button always looks the same.
    void addel(long tag, const CPoint& place, CControlListener* listener, CBitmap* picture);
    void setvl(double value);    // shows "on" for exactly 1.0, otherwise "off"
    void readd();                // brings the button to the front

    static CRect area(const CPoint& place, const CBitmap& picture);

private:
    struct Button {
        std::unique_ptr<CKickButton> view;
        CBitmap* picture;
    };

    const CoreSptr<CoreFrme> frame;    // must outlive the buttons
    std::vector<Button> buttons;
    bool stacked = true;    // whether both pictures have the same area, and share the first button
    int shown = 0;          // 0: off, 1: on
};
