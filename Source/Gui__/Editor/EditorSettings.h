#pragma once

#include "CoreDdst.h"

#include <chrono>

// Settings of the editor, read from the engine's setup.
struct EditorSettings {
    EditorSettings() = default;
    explicit EditorSettings(CoreDdst& engine);

    int knobMode = -1;    // argument of setKnobMode; below 1: the default
    // Keys for clicks that set the default value, and for finer drags, as bits of CButton. −1: usual keys.
    int defaultModifier = -1, zoomModifier = -1;
    int font = 0;    // initial font of the character display
    bool screws = false;
    bool archiveData = false;    // whether all data come from one archive
    // Whether the editor sends a message to the display when a control selects a program button. If not, the
    // controller (CoreCtrl) sends it.
    bool tellsDisplay = true;
    CoreAnsx alternativeSkin;    // an archive whose background replaces the skin's

    // With each snapshot, meters without fresh levels fall by `ledSpeed` dB, and fading lights change by
    // `fadeStep` of their full brightness.
    double ledSpeed = 1, fadeStep = 0.4;

    // How long a control ignores the engine's values after the user has changed the control. `detentHoldOff`
    // is for controls with detents.
    std::chrono::microseconds holdOff{10'000}, detentHoldOff{200'000};
};
