#pragma once

#include "CoreArry.h"

// Connects the panel's sliders, program buttons and meters to the engine's chains, as defined by a skin. A
// chain is a processor with a program. Each control or meter has numbered routes, and each route leads to
// a chain. Chains count from 0 here, but from 1 in skin files. −1 stands for no chain. The engine may lack
// a chain that a skin names. Reading outside a table gives the table's default.
//
// CoreSkin fills the tables, which then stay constant.
struct CoreRout {
    static constexpr int sliders = 128, buttons = 320, meters = 20;
    static constexpr int sliderRoutesAtMost = 10, buttonRoutesAtMost = 15, meterRoutesAtMost = 10,
                         mixSlavesEach = 3;

    using Numbers = CoreArrb<short>;
    using Flags = CoreArrb<bool>;
    // Chain numbers, as [route][control]. A control's value is written to the chains of all its routes, but
    // mostly read from the chain of route 0.
    using Routes = CoreArrb<Numbers>;

    CoreRout() { init_(); }
    void init_();    // leads route 0 of every control to chain 0; sets displacements to 0

    // Tables with an entry for each slider
    Routes sliderRoutes;
    int sliderRouteCount;    // highest number of routes that a slider has
    // Replaces the chain of route 0 while the program of that chain doesn't use the slider; −1 for none.
    Numbers alternativeRoute;
    Numbers displacement;    // added to the slider's number to get the control's number in the chain
    // Like `displacement`, for programs that don't use the control found with `displacement`; 0 for none.
    Numbers alternativeDisplacement;
    Numbers inputDisplacement;    // added to the slider's number to get its CoreSkel::parameterIndex
    Numbers routeGroup;           // chain that selects the knob's picture; −1: the chain of route 0
    Flags broadcast;              // whether the slider's values are written to every chain
    // Slaves of each slider, as [slider][0 to 2]: other sliders that can also get the slider's values. A
    // slave only gets them while its own `alternativeRoute` is in use, for the chains of its routes above 0.
    Routes mixSlaves;

    // Tables with an entry for each program button
    Routes buttonRoutes;
    int buttonRouteCount;
    // Added to the skin's numbers of buttons and programs to get the engine's numbers.
    Numbers buttonDisplacement;
    Flags buttonBroadcast;

    // Tables with an entry for each meter
    Routes meterRoutes;
    int meterRouteCount;
    Numbers meterFollower;    // envelope follower that the meter shows
};
