#include "CoreDsgm.h"

#include "PanelRecords.h"

#include <mutex>

void CoreDsgm::reset(int count)
{
    menus.clear();
    menus.resize(count);
    setmn(0);
}

void CoreDsgm::setmn(int menu)
{
    if (holds(menu))
        menus[menu].menu = std::make_shared<CoreDsmn>();
}

CoreSptr<CoreDsmn> CoreDsgm::getmn(int menu) const
{
    return holds(menu) ? menus[menu].menu : nullptr;
}

void CoreDsgm::arm__(bool armed, int menu, int itemsPerColumn, const CoreAnsx& heading,
                     const CoreAnsx& choice)
{
    std::lock_guard hold(arming);
    if (!holds(menu))
        return;
    CoreMnlc& record = menus[menu];
    record.itemsPerColumn = itemsPerColumn;
    record.heading = heading;
    record.choice = choice;
    record.armed = armed;
    tellEditor(menu);
}

void CoreDsgm::arm__()
{
    std::lock_guard hold(arming);
    for (int menu = 0; menu < getnb(); ++menu)
        if (menus[menu].armed)
            tellEditor(menu);
}

void CoreDsgm::tellEditor(int menu) const
{
    const CoreMnlc& record = menus[menu];
    CoreCnst::POPMENUSTATELOC state{.active = record.armed};
    if (record.armed && record.menu) {
        state.entries = record.menu->pushd(record.heading, record.choice);
        int x, y, width, height;
        record.menu->getdf(x, y, width, height);
        state.x = static_cast<int16_t>(x);
        state.y = static_cast<int16_t>(y);
        state.width = static_cast<int16_t>(width);
        state.height = static_cast<int16_t>(height);
        state.itemsPerColumn = static_cast<int16_t>(record.itemsPerColumn);
    }
    publishRecord(instance, PanelProperty::menuState + menu, state);
}

void CoreDsgm::setrs(int menu, const CoreAnsx& choice)
{
    std::lock_guard hold(arming);
    if (holds(menu))
        menus[menu].choice = choice;
}

void CoreDsgm::setpd(CoreCnst::CorePmcd* table, int menu)
{
    std::lock_guard hold(arming);
    if (const auto tree = getmn(menu))
        tree->setpd(table);
}
