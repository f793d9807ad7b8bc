#include "CoreVrlg.h"

#include <cstring>

namespace {

bool isSpecial(int id)
{
    return id >= PanelProperty::message && id <= PanelProperty::pictures;
}

// The engine's slot that a record belongs to, or −1. Those from 100 to 108 have only the newer id.
int slotOf(int id)
{
    const auto within = [id](int first) { return id >= first && id < first + CoreVrlg::hostParameters; };
    if (within(PanelProperty::anyParameter))
        return id - PanelProperty::anyParameter;
    return within(PanelProperty::parameter) && !isSpecial(id) ? id - PanelProperty::parameter : -1;
}

template <class T>
int copyOut(const T* values, size_t count, void* data, unsigned room, unsigned& copied)
{
    copied = static_cast<unsigned>(std::min<size_t>(room, count * sizeof(T)));
    std::memcpy(data, values, copied);
    return CorePpwr::done;
}

// A record comes whole, or not at all.
template <class T>
bool copyIn(T& record, const void* data, unsigned size)
{
    if (size != sizeof record)
        return false;
    std::memcpy(&record, data, sizeof record);
    return true;
}

}

int CoreVrlg::gtpri(int id, int scope, int, unsigned& size, bool& writable)
{
    writable = false;
    size = 0;
    if (scope != 0)
        return notServed;
    const int menuCount = static_cast<int>(menus.size());

    switch (id) {
    case PanelProperty::message:
        size = sizeof(CoreDspc::CoreMslc);
        return done;
    case PanelProperty::pointer:
        size = sizeof pointer;
        return done;
    case PanelProperty::snapshot:
        size = sizeof snapshot;
        return done;
    case PanelProperty::displayData:
        size = static_cast<unsigned>(displayData.values.size() * sizeof(double));
        return done;
    case PanelProperty::clients:
    case PanelProperty::keyboard:
    case PanelProperty::viewsGo:
    case PanelProperty::pictures:
        size = 1;
        return done;
    case PanelProperty::wheelSteps:
        size = sizeof(WheelSteps);
        return done;
    case PanelProperty::menuChoice:
        size = sizeof(PopupItem);
        return done;
    }
    if (slotOf(id) >= 0) {
        size = sizeof(ParameterRecord);
        return done;
    }
    if (id >= PanelProperty::menuState && id < PanelProperty::menuState + menuCount) {
        size = sizeof(CoreCnst::POPMENUSTATELOC);
        return done;
    }
    if (id >= PanelProperty::menuItems && id < PanelProperty::menuItems + menuCount) {
        CoreCnst::CorePmcd& items = menus[id - PanelProperty::menuItems]->items;
        std::lock_guard hold(items.lock);
        size = static_cast<unsigned>(items.items.size() * sizeof(PopupItem));
        return done;
    }
    return notServed;
}

int CoreVrlg::gtprp(int id, int scope, int, void* data, unsigned room, unsigned& copied)
{
    copied = 0;
    if (scope != 0)
        return notServed;
    if (failed)
        return instanceFailed;
    const int menuCount = static_cast<int>(menus.size());

    if (const int slot = slotOf(id); slot >= 0) {
        const ParameterRecord record = readParameter(slot, id >= PanelProperty::anyParameter);
        return copyOut(&record, 1, data, room, copied);
    }
    if (id >= PanelProperty::menuItems && id < PanelProperty::menuItems + menuCount) {
        CoreCnst::CorePmcd& items = menus[id - PanelProperty::menuItems]->items;
        std::lock_guard hold(items.lock);
        return copyOut(items.items.data(), items.items.size(), data, room, copied);
    }

    std::lock_guard hold(panelData);
    switch (id) {
    case PanelProperty::pointer:
        return copyOut(&pointer, 1, data, room, copied);
    case PanelProperty::snapshot:
        return copyOut(&snapshot, 1, data, room, copied);
    case PanelProperty::keyboard:
        return copyOut(&keyboard, 1, data, room, copied);
    case PanelProperty::displayData:
        root->getds()->flldd(displayData);
        return copyOut(displayData.values.data(), displayData.values.size(), data, room, copied);
    }
    if (id >= PanelProperty::menuState && id < PanelProperty::menuState + menuCount)
        return copyOut(&menus[id - PanelProperty::menuState]->state, 1, data, room, copied);
    return notServed;
}

int CoreVrlg::stprp(int id, int scope, int, const void* data, unsigned size)
{
    if (failed)
        return instanceFailed;
    if (scope != 0)
        return notServed;
    const int menuCount = static_cast<int>(menus.size());

    if (const int slot = slotOf(id); slot >= 0) {
        ParameterRecord record;
        if (!copyIn(record, data, size))
            return notServed;
        writeParameter(slot, record);
        return done;
    }

    switch (id) {
    case PanelProperty::message: {
        CoreDspc::CoreMslc message;
        if (!copyIn(message, data, size))
            return notServed;
        root->getdp()->addms(message);
        return done;
    }
    case PanelProperty::clients:
        *static_cast<const uint8_t*>(data) ? controller->addcl() : controller->rmvcl();
        return done;
    case PanelProperty::viewsGo:
    case PanelProperty::pictures:
        return done;    // what counts is the announcement
    case PanelProperty::wheelSteps: {
        WheelSteps wheel;
        if (!copyIn(wheel, data, size))
            return notServed;
        controller->setmc(wheel.slider, wheel.steps);
        return done;
    }
    }
    if (id >= PanelProperty::menuChoice && id < PanelProperty::menuChoice + menuCount) {
        PopupItem choice;
        const int menu = id - PanelProperty::menuChoice;
        std::unique_lock hold(panelData);
        const bool isFilled = menus[menu]->state.entries > 0;
        hold.unlock();
        if (!isFilled || !copyIn(choice, data, size))
            return notServed;
        choice.text[sizeof choice.text - 1] = 0;
        root->getds()->setmr(choice.text, menu);
        return done;
    }

    std::lock_guard hold(panelData);
    switch (id) {
    case PanelProperty::pointer:
        return copyIn(pointer, data, size) ? done : notServed;
    case PanelProperty::snapshot:
        return copyIn(snapshot, data, size) ? done : notServed;
    case PanelProperty::keyboard:
        return copyIn(keyboard, data, size) ? done : notServed;
    }
    if (id >= PanelProperty::menuState && id < PanelProperty::menuState + menuCount)
        return copyIn(menus[id - PanelProperty::menuState]->state, data, size) ? done : notServed;
    return notServed;
}

ParameterRecord CoreVrlg::readParameter(int slot, bool withPosition)
{
    const At place(slot);
    ParameterRecord record;
    record.direct = ofEngine.view->getbb(Property::usesOtherBank, place);
    record.unused = !ofEngine.view->getbb(Property::controlIsUsed, place);
    record.reported = ofEngine.view->getbd(Property::reported, place);
    if (withPosition)
        record.position = ofEngine.view->getbd(Property::positionInUse, place);
    return record;
}

void CoreVrlg::writeParameter(int slot, const ParameterRecord& record)
{
    const At place(slot);
    if (record.writeReported & 1 && !controller->servesClient())
        ofEngine.view->setbd(Property::reported, record.reported, place);
    if (record.touch & 1)
        ofEngine.view->setbl(Property::wheelControl, slot);
    if (record.writePosition & 1)
        ofEngine.view->setbd(Property::positionInUse, record.position, place);
}
