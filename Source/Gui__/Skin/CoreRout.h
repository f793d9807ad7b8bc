#pragma once

#include "CoreArry.h"

// Connects the panel's sliders, program buttons and meters to the engine's chains, as defined by a skin. A
// chain is a processor with a program. Each control or meter has several slots, and each slot has the number
// of a chain. Chains count from 0 here, but from 1 in skin files. −1 stands for no chain. The engine may lack
// a chain that a skin names. Reading outside a table gives the table's default.
//
// CoreSkin fills the tables, which then stay constant.
struct CoreRout {
    static constexpr int sliders = 128, buttons = 320, meters = 20;
    static constexpr int sliderSlotsAtMost = 10, buttonSlotsAtMost = 15, meterSlotsAtMost = 10,
                         mixSlavesEach = 3;

    using Numbers = CoreArrb<short>;
    using Flags = CoreArrb<bool>;
    // Chain numbers, as [slot][control]. A control's value is written to the chains in all its slots, but
    // mostly read from the chain in slot 0.
    using Slots = CoreArrb<Numbers>;

    CoreRout() { init_(); }
    void init_();    // connects slot 0 of every control to chain 0; sets displacements to 0

    // Tables with an entry for each slider
    Slots sliderRoutes;
    int sliderSlots;    // highest number of slots that a slider uses
    // Replaces the chain in slot 0 while the program of that chain doesn't use the slider; −1 for none.
    Numbers alternativeRoute;
    Numbers displacement;    // added to the slider's number to get the control's number in the chain
    // Like `displacement`, for programs that don't use the control found with `displacement`; 0 for none.
    Numbers alternativeDisplacement;
    Numbers inputDisplacement;    // added to the slider's number to get its CoreSkel::parameterIndex
    Numbers routeGroup;           // chain that selects the knob's picture; −1: the chain in slot 0
    Flags broadcast;              // whether the slider's values are written to every chain
    // Slaves of each slider, as [slider][0 to 2]: other sliders that can also get the slider's values. A
    // slave only gets them while its own `alternativeRoute` is in use, for the chains in its slots above 0.
    Slots mixSlaves;

    // Tables with an entry for each program button
    Slots buttonRoutes;
    int buttonSlots;
    Numbers buttonDisplacement;    // added to the skin's numbers of buttons and programs to get the engine's
                                   // numbers
    Flags buttonBroadcast;

    // Tables with an entry for each meter
    Slots meterRoutes;
    int meterSlots;
    Numbers meterFollower;    // envelope follower that the meter shows
};
