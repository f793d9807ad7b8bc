#pragma once

#include "CoreMbit.h"
#include "CoreSkmo.h"

// A level meter on the panel: a group of lights, a strip of images, or a ladder of lights that fade one by
// one. A level is shown as the number of dark lights, counted from the loudest light down.
struct CoreMetr {
    void setlg(double level, bool bypassed);    // shows a level in dB

    const CoreSkmd::CoreMtlc* skin = nullptr;    // null if the skin doesn't have this meter
    double speed = 0;           // dB by which the meter falls with each snapshot without fresh levels
    double lastLevel = -200;    // dB; starts with silence

    std::unique_ptr<CoreMbit> group;                      // group or strip; null for a ladder
    std::vector<std::unique_ptr<CMovieBitmap>> lights;    // lights of a ladder; null if an LED has no picture

private:
    double darkLights(double level) const;
};
