#pragma once

#include "CoreDdst.h"

#include <chrono>

// What the setup says about the panel.
struct EditorSettings {
    EditorSettings() = default;
    explicit EditorSettings(CoreDdst& engine);

    int knobMode = -1;                              // −1: the kit's
    int defaultModifier = -1, zoomModifier = -1;    // keys, as bits of CButton; −1: the kit's
    int font = 0;                                   // that the display begins with
    bool screws = false;
    bool archiveData = false;    // all data come from one archive
    bool tellsDisplay = true;    // of controls that select setup items; else the host's parameters do
    CoreAnsx alternativeSkin;    // an archive whose background comes first

    // Without fresh levels a meter falls by so many dB with each snapshot. Lights fade by the other.
    double ledSpeed = 1, fadeStep = 0.4;

    // So long a control stays where the hand has left it, whatever the engine says.
    std::chrono::microseconds holdOff{10'000}, steppedHoldOff{200'000};
};
