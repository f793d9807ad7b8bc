#pragma once

#include "Controls.h"
#include "CoreFrme.h"
#include "CoreSptr.h"

// A push button that shows whether something is on. It has a picture for off and one for on, each with the
// released above the pressed image. At different places they are two buttons, one of which is there.
class CoreMbut {
public:
    explicit CoreMbut(CoreSptr<CoreFrme> frame);

    // First the picture for off, then the one for on. With one alone it always looks the same.
    void addel(long tag, const CPoint& place, CControlListener* listener, CBitmap* picture);
    void setvl(double value);    // exactly 1.0 is on
    void readd();                // brings it to the front

    static CRect area(const CPoint& place, const CBitmap& picture);    // that a button takes

private:
    struct Button {
        std::unique_ptr<CKickButton> view;
        CBitmap* picture;
    };

    const CoreSptr<CoreFrme> frame;    // outlives the buttons
    std::vector<Button> buttons;
    bool stacked = true;    // the first one shows both pictures
    int shown = 0;
};
