#include "CoreEdit.h"
#include "StateMessage.h"

#include <algorithm>

using Message = CoreDspc::CoreMslc;
using CoreSkmd::CorePrlc;
using CoreSkmd::CoreStlc;

// For each click, a button calls this operation twice. If both calls send a message to the display, the
// display ignores one of the two.
void CoreEdit::valueChanged(CControl* control)
{
    const long tag = control->getTag();
    const PanelViews& views = opened->views;

    if (const int button = views.extraButtonOf(tag); button >= 0) {
        writeRecord(instance, PanelProperty::message, Message{.kind = Message::notice, .value = button});
    } else if (const int number = views.programButtonOf(tag); number >= 0) {
        const CoreStlc& pressed = model.programButtons[number];
        pressed.inLedList ? vchsl(pressed) : vchse(pressed);
    } else if (views.isBypassButton(tag)) {
        writeRecord(instance, PanelProperty::message, Message{.kind = Message::bypass, .value = 1});
    } else if (tag >= 0 && tag < std::ssize(heldUntil)) {
        const bool quantized = model.sliders[tag].isqnt();
        heldUntil[tag] = Clock::now() + (quantized ? settings.detentHoldOff : settings.holdOff);
        worker.changed(static_cast<int>(tag), control->getValue());
    } else {
        for (const auto& menu : menus)
            if (tag == CoreEdmn::firstTag + menu->getmn())
                menu->setrs();
    }
}

void CoreEdit::vchsl(const CoreStlc& button)
{
    Message message{.kind = Message::state, .value = -1, .value3 = button.sequence};
    message.loadmemory = model.sliderMemory;
    message.loadgain = model.gainMemoryDisabled;
    message.latched = true;
    writeRecord(instance, PanelProperty::message, message);
}

// A program button may stand for one detent of a slider. If so, a press sends the slider's new value to the
// host, unless `buttonsToDisplay` is true.
void CoreEdit::vchse(const CoreStlc& button)
{
    const int key = worker.selectionKey;
    if (buttonsToDisplay || button.mixSlaveAlternative < 0) {
        Message message = stateMessage(model, button, button.sequence, key);
        message.stateFile = button.stateFile;
        message.latched = true;
        writeRecord(instance, PanelProperty::message, message);
        return;
    }

    const CorePrlc& slider = model.sliders[button.mixSlaveAlternative];
    const int lastDetent = slider.detents() - 1;
    const int detent = button.sequence - slider.sequence;
    const float value =
        lastDetent < 1 ? 0
                       : std::clamp(static_cast<float>(detent) / static_cast<float>(lastDetent), 0.0f, 1.0f);
    worker.select(button.mixSlaveAlternative, value);
    if (button.conditionalMixSlaveAlternative >= 0 && button.conditionalGuiRefresh == key)
        worker.select(button.conditionalMixSlaveAlternative, value);
}
