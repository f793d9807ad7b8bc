#include "AEffGUIEditor.h"

#include "AudioEffectX.h"
#include "CFrame.h"
#include "XServer.h"

#include <algorithm>
#include <cmath>
#include <limits>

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

// Chooses an available picture density, and the magnification: a whole multiple of this density, as large as
// possible, but not above the screen's scale. If several densities allow the same magnification, the highest
// is used. The choice is made only once, so that the frame keeps fitting into the host's window.
void AEffGUIEditor::askScreen()
{
    std::call_once(screenAsked, [this] {
        const double wanted = XServer::magnificationOfScreen();
        for (const double each : Picture::densities)
            if (const double reached = std::floor(wanted / each) * each;
                reached >= magnification && hasPictures(each)) {
                magnification = reached;
                density = each;
            }
    });
}

double AEffGUIEditor::getMagnification()
{
    askScreen();
    return magnification;
}

double AEffGUIEditor::getDensity()
{
    askScreen();
    return density;
}

bool AEffGUIEditor::getRect(ERect** rectangle)
{
    const auto onScreen = [times = getMagnification()](int place) {
        constexpr double farthest = std::numeric_limits<int16_t>::max();
        return static_cast<int16_t>(std::min(std::round(place * times), farthest));
    };
    shownRect = {onScreen(rect.top), onScreen(rect.left), onScreen(rect.bottom), onScreen(rect.right)};
    *rectangle = &shownRect;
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
