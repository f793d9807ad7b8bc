#pragma once

#include "CoreDspc.h"
#include "CoreSkmo.h"

// Tells the display that a setup item has been selected, by its number. While the program is one that the
// item asks for (the selection key), a second item follows the first.
inline CoreDspc::CoreMslc stateMessage(const CoreSkmd::CoreSkmo& model, const CoreSkmd::CoreStlc& item,
                                       int state, int selectionKey)
{
    CoreDspc::CoreMslc message;
    message.kind = CoreDspc::CoreMslc::state;
    message.value = state;
    if (item.conditionalGuiRefresh == selectionKey)
        message.value2 = state + item.conditionalDisplacement;
    message.loadmemory = model.sliderMemory;
    message.loadgain = model.gainMemoryDisabled;
    return message;
}

// The same for a control whose steps are setup items. Only its newest message counts.
inline CoreDspc::CoreMslc stateMessage(const CoreSkmd::CoreSkmo& model, const CoreSkmd::CorePrlc& slider,
                                       double hostValue, int selectionKey)
{
    CoreDspc::CoreMslc message =
        stateMessage(model, model.setupItems[slider.sequence - 1], slider.stateAt(hostValue), selectionKey);
    message.coalesce = true;
    return message;
}
