#pragma once

#include "CoreDdst.h"

#include <chrono>

// Settings of the editor, which the engine's setup gives.
struct EditorSettings {
    EditorSettings() = default;
    explicit EditorSettings(CoreDdst& engine);

    int knobMode = -1;                              // argument of setKnobMode; below 1: the default
    int defaultModifier = -1, zoomModifier = -1;    // keys, as bits of CButton; −1 for the usual keys
    int font = 0;                                   // font with which the character display begins
    bool screws = false;
    bool archiveData = false;    // all data come from one archive
    // Whether the editor tells the display when a control selects a setup item. If not, the display learns
    // this from the host's parameters.
    bool tellsDisplay = true;
    CoreAnsx alternativeSkin;    // an archive whose background replaces the skin's

    // With each snapshot, meters without fresh levels fall by `ledSpeed` dB, and fading lights change by
    // `fadeStep` of their full brightness.
    double ledSpeed = 1, fadeStep = 0.4;

    // How long a control ignores the engine's values after the user has moved the control. `steppedHoldOff`
    // is for controls with steps.
    std::chrono::microseconds holdOff{10'000}, steppedHoldOff{200'000};
};
