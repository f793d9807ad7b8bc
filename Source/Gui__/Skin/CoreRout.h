#pragma once

#include "CoreArry.h"

// The routing that a skin gives: which chains of the engine each slider, setup item and meter of the panel
// leads to. (A chain is a processor with a program.) A control has several slots, and each slot names a
// chain. Skin files count chains from 1, but these tables count from 0, and −1 stands for no chain. The
// engine may lack a chain that a skin names. Reading outside a table gives the table's default.
//
// CoreSkin fills the tables, which then stay constant.
struct CoreRout {
    static constexpr int sliders = 128, buttons = 320, meters = 20;
    static constexpr int sliderSlotsAtMost = 10, buttonSlotsAtMost = 15, meterSlotsAtMost = 10,
                         mixSlavesEach = 3;

    using Numbers = CoreArrb<short>;
    using Flags = CoreArrb<bool>;
    // Chain numbers: first index the slot, second the control. Values are written to the chains of all slots,
    // but most values are read from the chain in slot 0.
    using Slots = CoreArrb<Numbers>;

    CoreRout() { init_(); }
    void init_();    // routes every control to chain 0, through slot 0, without displacement

    // Tables with an entry for each slider
    Slots sliderRoutes;
    int sliderSlots;    // highest number of slots that a slider uses
    // Chain that replaces the chain of slot 0 while that chain's program doesn't use the slider.
    Numbers alternativeRoute;
    Numbers displacement;    // offset from the slider's number to the number of the chain's control
    // If not 0, replaces `displacement` while the chain's program doesn't use the control that `displacement`
    // leads to.
    Numbers alternativeDisplacement;
    Numbers inputDisplacement;    // offset from the slider's number to its CoreSkel::parameterIndex
    Numbers routeGroup;           // chain that chooses a knob's picture; −1 for the chain in slot 0
    Flags broadcast;              // whether the slider's values are written to every chain
    // Up to three other sliders that also get this slider's values. Each of them gets the values only while
    // its own alternative route is in force. The first index is this slider, the second 0 to 2.
    Slots mixSlaves;

    // Tables with an entry for each setup item
    Slots buttonRoutes;
    int buttonSlots;
    Numbers buttonDisplacement;    // added to the item's number, and to the number of the item's program
    Flags buttonBroadcast;

    // Tables with an entry for each meter
    Slots meterRoutes;
    int meterSlots;
    Numbers meterFollower;    // envelope follower that the meter shows
};
