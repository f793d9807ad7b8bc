#include "CoreDspc.h"
#include "CoreEdit.h"
#include "CoreLog_.h"

void CoreEdit::evlst(const AudioUnitEvent& event)
try {
    switch (event.id) {
    case PanelProperty::snapshot:
        return updte();
    case PanelProperty::pictures:
        return setdb();
    case PanelProperty::viewsGo:
        shut = true;
        return close();
    case PanelProperty::keyboard: {
        std::lock_guard hold(lock);
        if (opened)
            opened->keyboard.updte();
        return;
    }
    }
    for (const auto& menu : menus)
        if (event.id == PanelProperty::menuState + menu->getmn())
            menu->updte();
} catch (...) {    // the listener's thread must continue
    CoreLog_::loger("The panel could not be refreshed", 1);
}

void CoreEdit::updte()
{
    std::unique_lock hold(lock, std::try_to_lock);
    PanelSnapshot now;
    if (!hold || !opened || !readRecord(instance, PanelProperty::snapshot, now))
        return;

    {
        std::lock_guard changing(opened->frame->changingViews);
        font = now.displayFont;
        if (text)
            text->updte(font);
        for (int i = 0; i < std::ssize(opened->views.sliders); ++i)
            cchif(i, now);
        opened->views.show(now);
    }
    if (now.lost)
        return;

    // With a new selection key, the controls may have other meanings, so their values are sent to the host
    // again. The first snapshot after the window has opened is not treated as a change.
    const bool keyChanged = worker.selectionKey.exchange(now.selectionKey) != now.selectionKey;
    if (std::exchange(opened->engineShown, true) && keyChanged)
        for (int i = 0; i < std::ssize(opened->views.sliders); ++i)
            if (opened->views.sliders[i].view)
                worker.resend(i);
}

void CoreEdit::cchif(int number, const PanelSnapshot& now)
{
    const PanelViews::Slider& shown = opened->views.sliders[number];
    const int control = worker.controlOf(number);
    if (!shown.view || control < 0 || now.parameters[control] < 0)
        return;
    CoreSkmd::CorePrlc& slider = model.sliders[number];
    const float value = now.parameters[control];

    if (shown.knob) {
        const uint8_t graphic = now.pictures[control] < CoreMakb::graphicsAtMost ? now.pictures[control] : 0;
        slider.selectedGraphic = graphic;
        shown.knob->setgr(graphic);
        shown.knob->setwh(slider.detents());
        if (std::exchange(slider.shownGraphic, graphic) != graphic && slider.syncSequence &&
            slider.sequence >= 0) {
            CoreDspc::CoreMslc message{
                .kind = CoreDspc::CoreMslc::state, .value = slider.stateAt(value), .coalesce = true};
            message.loadmemory = model.sliderMemory;
            message.loadgain = model.gainMemoryDisabled;
            writeRecord(instance, PanelProperty::message, message);
        }
    }

    const bool isHeld = Clock::now() < heldUntil[number].load();
    // Stores the control's present detent, so that changes within this detent send no message to the display.
    // The first snapshot isn't stored if the controller has stored a detent since the window opened. Later
    // snapshots are only stored with `tellsDisplay`, and not just after a change by the user, as they may be
    // older than the change.
    if (opened->engineShown ? settings.tellsDisplay && !isHeld : !movedByHost[control])
        worker.exchangePosition(control, cnvsl(slider, value, false));

    const float position = static_cast<float>(cnvsl(slider, value));
    if (!isHeld && shown.view->getValue() != position)
        shown.view->setValue(position);
}

void CoreEdit::setdb()
{
    std::lock_guard hold(lock);
    if (!opened)
        return;
    const auto news = model.getdb();
    std::lock_guard changing(opened->frame->changingViews);
    for (const CoreSkmd::CoreDblc& picture : news)
        if (picture.type == CoreSkmd::programLedPicture && pictures.replace(picture))
            opened->frame->setDirty();
}
