#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

#include <array>

// One parameter as the host sees it.
struct CoreIflc {
    int index = 0;                 // the slider it stands for
    CoreAnsx name;                 // for the host; empty: the engine knows one
    double defaultValue = -2.0;    // −2: not given

    bool named() const { return name.Length() > 0; }
};

// The order in which the host sees the panel's sliders. A skin can change it, and give names and defaults.
// Without that a host parameter is the slider of the same number.
//
// The skin fills it, then nobody changes it.
struct CoreIfmp {
    static constexpr int count = 128;

    CoreIfmp();

    int sliderOf(int hostParameter) const;    // numbers outside the map stay as they are
    int hostParameterOf(int slider) const;

    CoreArrb<CoreIflc> byPosition;       // by host parameter
    std::array<int, count> positions;    // by slider: its host parameter
};
