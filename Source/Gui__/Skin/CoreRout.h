#pragma once

#include "CoreArry.h"

// Which chains of the engine the panel's controls lead to. Skins count from 1, these tables from 0: −1 is
// none. A chain may be one that the engine doesn't have. An index outside a table reads the table's default,
// a row outside a slot table one without chains.
//
// The skin fills it, then nobody changes it.
struct CoreRout {
    static constexpr int sliders = 128, buttons = 320, meters = 20;
    static constexpr int sliderRows = 10, buttonRows = 15, meterRows = 10, mixSlavesEach = 3;

    using Numbers = CoreArrb<short>;
    using Flags = CoreArrb<bool>;
    using Slots = CoreArrb<Numbers>;    // by slot, then by control: the chain, of which slot 0 answers reads

    CoreRout() { init_(); }
    void init_();    // every control leads to chain 0, as it is, through slot 0

    // By slider
    Slots sliderRoutes;
    int sliderSlots;             // how many rows are in use, of all sliders together
    Numbers alternativeRoute;    // in place of slot 0, when that chain's program has no use for the slider
    Numbers displacement;        // added to the slider's number on the way to a chain
    Numbers
        alternativeDisplacement;    // the same, unless 0, where the chain has no use for the displaced number
    Numbers inputDisplacement;      // added on the way from the panel; it is in the panel's slot map already
    Numbers routeGroup;             // the chain that tells which group the slider is in
    Flags broadcast;                // what is written goes to every chain
    Slots mixSlaves;    // by slider, then 0 to 2: sliders that follow it on their alternative routes

    // By setup item
    Slots buttonRoutes;
    int buttonSlots;
    Numbers buttonDisplacement;
    Flags buttonBroadcast;

    // By meter
    Slots meterRoutes;
    int meterSlots;
    Numbers meterFollower;    // which envelope follower it shows
};
