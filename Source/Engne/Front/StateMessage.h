#pragma once

#include "CoreDspc.h"
#include "CoreSkmo.h"

// Returns the message that notifies the display of a selected program button. If `selectionKey` equals the
// button's conditionalGuiRefresh, the message also selects a second button.
inline CoreDspc::CoreMslc stateMessage(const CoreSkmd::CoreSkmo& model, const CoreSkmd::CoreStlc& button,
                                       int state, int selectionKey)
{
    CoreDspc::CoreMslc message;
    message.kind = CoreDspc::CoreMslc::state;
    message.value = state;
    if (button.conditionalGuiRefresh == selectionKey)
        message.value2 = state + button.conditionalDisplacement;
    message.loadmemory = model.sliderMemory;
    message.loadgain = model.gainMemoryDisabled;
    return message;
}

// Returns the message for a control whose detents select program buttons. The display can skip this message
// if a newer one is waiting.
inline CoreDspc::CoreMslc stateMessage(const CoreSkmd::CoreSkmo& model, const CoreSkmd::CorePrlc& slider,
                                       double hostValue, int selectionKey)
{
    CoreDspc::CoreMslc message = stateMessage(model, model.programButtons[slider.sequence - 1],
                                              slider.stateAt(hostValue), selectionKey);
    message.coalesce = true;
    return message;
}
