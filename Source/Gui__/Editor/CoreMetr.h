#pragma once

#include "CoreMbit.h"
#include "CoreSkmo.h"

// A level meter on the panel: a group of lights or a strip of pictures, or a ladder of lights that fade one
// by one. What it shows is counted from the loudest light on: so many are dark.
struct CoreMetr {
    void setlg(double level, bool bypassed);    // in dB

    const CoreSkmd::CoreMtlc* skin = nullptr;    // none: there is no such meter
    double speed = 0;                            // how far it falls with each snapshot without fresh levels
    double lastLevel = -200;                     // silence

    std::unique_ptr<CoreMbit> group;
    std::vector<std::unique_ptr<CMovieBitmap>> lights;    // of a ladder; some may be missing

private:
    double darkLights(double level) const;
};
