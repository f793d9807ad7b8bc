#include "CoreFrme.h"

#include "CoreDspc.h"
#include "PanelRecords.h"

#include <algorithm>
#include <mutex>

using Hold = std::unique_lock<CoreSmph>;
using Message = CoreDspc::CoreMslc;

CoreFrme::CoreFrme(const CRect& size, void* parentWindow, AEffGUIEditor* editor, CorePpwr* instance,
                   bool wheelToDisplay)
    : CFrame(size, parentWindow, editor), instance(instance), wheelToDisplay(wheelToDisplay)
{
}

CoreFrme::~CoreFrme()
{
    if (tracking)    // reports the release of the mouse button, as no event will do so later
        tellPointer(false);
}

void CoreFrme::setmb(const CRect& newGrid, int newCellWidth, int newCellHeight)
{
    grid = newGrid;
    cellWidth = newCellWidth;
    cellHeight = newCellHeight;
}

void CoreFrme::setm2(const CRect& area, const CRect& button)
{
    bypassArea = area;
    bypassButton = button;
}

void CoreFrme::drawRect(CDrawContext* context, const CRect& area)
{
    Hold hold(changingViews);
    CFrame::drawRect(context, area);
}

// Menus

void CoreFrme::setmn(int menu, const CRect& area, bool inCells, PopUp popUp)
{
    Hold hold(menusLock);
    menus[menu] = {area, inCells, std::move(popUp), true};
}

void CoreFrme::setmn(int menu)
{
    Hold hold(menusLock);
    menus[menu] = {};
}

CRect CoreFrme::pixels(const Menu& menu) const
{
    const CRect& area = menu.area;
    if (!menu.inCells)
        return area;
    return {grid.left + area.left * cellWidth, grid.top + area.top * cellHeight,
            grid.left + area.right * cellWidth, grid.top + area.bottom * cellHeight};
}

bool CoreFrme::openMenu(const CPoint& where, bool inCells)
{
    const auto takes = [&](const Menu& menu) {
        const CRect area = pixels(menu);
        return menu.armed && menu.popUp && menu.inCells == inCells && where.x >= area.left &&
               where.x <= area.right && where.y >= area.top && where.y <= area.bottom;
    };

    Hold hold(menusLock);
    const auto found =
        std::find_if(menus.begin(), menus.end(), [&](const auto& entry) { return takes(entry.second); });
    if (found == menus.end())
        return false;
    Menu& menu = found->second;    // stays valid without the lock, but may change, so its values are copied
    menu.armed = false;
    const PopUp popUp = menu.popUp;
    const CRect area = pixels(menu);

    hold.unlock();
    endTyping();
    const bool chosen = popUp({area.left, area.top});
    hold.lock();

    if (!chosen || !inCells)
        menu.armed = true;
    return true;
}

// The mouse

bool CoreFrme::islbt() const
{
    return (getCurrentMouseButtons() & kMouseButtons) == kLButton;
}

CPoint CoreFrme::tellPointer(bool leftButton)
{
    const CPoint where = getCurrentMouseLocation();
    writeRecord(instance, PanelProperty::pointer,
                PointerRecord{static_cast<int>(where.x), static_cast<int>(where.y), leftButton});
    return where;
}

void CoreFrme::endTyping()
{
    constexpr int enter = 13;
    handleKey(enter);
    captureKeys({});
}

void CoreFrme::mouse(const CPoint& where)
{
    if (!grid.contains(where))    // a press outside the display ends the typing on it
        endTyping();
    bool taken = openMenu(where, false);
    if (grid.contains(where)) {
        const CPoint pointer = tellPointer(true);
        taken = taken || openMenu(where, true);
        if (!taken) {
            tracking = true;
            Message click{.kind = Message::click,
                          .value = (static_cast<int>(where.x) - static_cast<int>(grid.left)) / cellWidth,
                          .value2 = (static_cast<int>(where.y) - static_cast<int>(grid.top)) / cellHeight,
                          .value3 = static_cast<int>(pointer.x)};
            click.y = static_cast<int>(pointer.y);
            writeRecord(instance, PanelProperty::message, click);
        }
    }
    if (!taken && bypassArea.contains(where) && !bypassButton.contains(where))
        writeRecord(instance, PanelProperty::message, Message{.kind = Message::bypass});
}

CMouseEventResult CoreFrme::onMouseDown(const CPoint& where, long buttons)
{
    if (!isSecondButton(buttons))
        mouse(where);
    return CFrame::onMouseDown(where, buttons);
}

bool CoreFrme::onWheel(const CPoint& where, CMouseWheelAxis axis, float distance, long buttons)
{
    if (CFrame::onWheel(where, axis, distance, buttons))
        return true;
    if (wheelToDisplay)
        writeRecord(instance, PanelProperty::message,
                    Message{.kind = Message::wheel, .value = static_cast<int>(distance)});
    return false;
}

bool CoreFrme::onWheel(const CPoint& where, float distance, long buttons)
{
    return onWheel(where, kMouseWheelAxisY, distance, buttons);
}

void CoreFrme::idle()
{
    if (tracking) {
        tracking = islbt();
        tellPointer(tracking);
    }
    CFrame::idle();
}
