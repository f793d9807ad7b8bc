#include "AEffGUIEditor.h"

#include "AudioEffectX.h"
#include "CFrame.h"

AEffGUIEditor::AEffGUIEditor(AudioEffect* effect) : effect(effect)
{
    if (effect)
        effect->setEditor(this);
}

AEffGUIEditor::UiLock AEffGUIEditor::enterUi()
{
    ++waiting;
    UiLock lock(userInterface);
    --waiting;
    return lock;
}

AEffGUIEditor::UiLock AEffGUIEditor::tryEnterUi()
{
    return {userInterface, std::try_to_lock};
}

bool AEffGUIEditor::getRect(ERect** rectangle)
{
    *rectangle = &rect;
    return true;
}

bool AEffGUIEditor::open(void* parentWindow)
{
    systemWindow = parentWindow;
    return true;
}

void AEffGUIEditor::idle()
{
    UiLock lock = tryEnterUi();
    if (CFrame* shown = frame; shown && lock)
        shown->idle();
}

bool AEffGUIEditor::setKnobMode(int mode)
{
    knobMode = mode;
    return true;
}
