#include "COptionMenu.h"

#include "CFrame.h"
#include "MenuSession.h"

COptionMenu::COptionMenu(const CRect& size, CControlListener* listener, long tag, long style)
    : CControl(size, listener, tag), style(style)
{
}

COptionMenu::~COptionMenu()
{
    removeAllEntry();
}

void COptionMenu::addEntry(const std::string& text)
{
    entries.push_back({text, nullptr});
}

void COptionMenu::addEntry(COptionMenu* subMenu, const std::string& text)
{
    entries.push_back({text, subMenu});
}

void COptionMenu::removeAllEntry()
{
    for (const Entry& entry : entries)
        if (entry.subMenu)
            entry.subMenu->forget();
    entries.clear();
    current = lastResult = -1;
    lastMenu = nullptr;
}

const std::string& COptionMenu::getEntry(int index) const
{
    static const std::string none;
    return index >= 0 && index < getNbEntries() ? entries[index].text : none;
}

COptionMenu* COptionMenu::getSubMenu(int index) const
{
    return index >= 0 && index < getNbEntries() ? entries[index].subMenu : nullptr;
}

bool COptionMenu::isSeparator(int index) const
{
    return !getSubMenu(index) && getEntry(index).starts_with('-');
}

bool COptionMenu::setCurrent(int index)
{
    if (index < -1 || index >= getNbEntries())
        return false;
    current = index;
    return true;
}

CMouseEventResult COptionMenu::onMouseDown(const CPoint&, long)
{
    CFrame* frame = getFrame();
    if (!frame)
        return kMouseEventNotImplemented;
    {
        MenuSession session(*frame, *this);
        session.run();
        lastMenu = session.chosenMenu;
        lastResult = session.chosenEntry;
    }
    frame->pressSpent = true;
    if (lastMenu && getListener())
        getListener()->valueChanged(this);
    return kMouseEventHandled;
}

COptionMenu* COptionMenu::getLastItemMenu(int& index) const
{
    index = lastResult;
    return lastMenu;
}
