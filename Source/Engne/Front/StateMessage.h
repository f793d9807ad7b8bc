#pragma once

#include "CoreDspc.h"
#include "CoreSkmo.h"

// Returns the message that notifies the display of a selected setup item (a button for a program). If
// `selectionKey` equals the item's conditionalGuiRefresh, the message also selects a second item.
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

// Returns the message for a control whose steps select setup items. The display can skip this message if a
// newer one is waiting.
inline CoreDspc::CoreMslc stateMessage(const CoreSkmd::CoreSkmo& model, const CoreSkmd::CorePrlc& slider,
                                       double hostValue, int selectionKey)
{
    CoreDspc::CoreMslc message =
        stateMessage(model, model.setupItems[slider.sequence - 1], slider.stateAt(hostValue), selectionKey);
    message.coalesce = true;
    return message;
}
