#include "CoreEdmn.h"

#include <algorithm>
#include <cstring>
#include <mutex>

using Hold = std::unique_lock<CoreSmph>;

namespace {

CRect areaOf(const SkinLayout& layout)
{
    using Layout = SkinLayout;
    if (layout[Layout::presetsMenuMinX] < 0)
        return {};
    return CRect(layout[Layout::presetsMenuMinX], layout[Layout::presetsMenuMinY],
                 layout[Layout::presetsMenuMaxX], layout[Layout::presetsMenuMaxY]);
}

std::string textOf(const PopupItem& entry)
{
    return {entry.text, strnlen(entry.text, sizeof entry.text)};
}

// Makes menus from the display's entries. The first entry is the heading, the last entry is the current
// choice, and the entries between the two are the menu's items.
class MenuTree {
public:
    explicit MenuTree(const std::vector<PopupItem>& entries)
        : entries(entries), current(textOf(entries.back())), children(entries.size() + 1)
    {
        // Each item names its parent. If the parent is the previous item or one of that item's ancestors, the
        // item is added to the parent's sub-menu. Otherwise, it is added to the previous item's sub-menu.
        std::vector<int> path{top};
        for (int item = 1; item + 1 < std::ssize(entries); ++item) {
            const auto parent = std::find(path.rbegin(), path.rend(), entries[item].parent);
            if (parent != path.rend())
                path.erase(parent.base(), path.end());
            under(path.back()).push_back(item);
            path.push_back(item);
        }
    }

    void fill(COptionMenu& root, bool withHeading)
    {
        COptionMenu* const heading = withHeading ? addSubMenu(root, textOf(entries[0])) : nullptr;
        addItems(root, top);
        if (heading && holder)
            listBesideCurrent(*heading);
    }

private:
    static constexpr int top = -1;
    std::vector<int>& under(int item) { return children[item + 1]; }

    static COptionMenu* addSubMenu(COptionMenu& menu, const std::string& text)
    {
        auto* subMenu = new COptionMenu({}, nullptr, menu.getTag(), COptionMenu::kCheckStyle);
        subMenu->setNbItemsPerColumn(menu.getNbItemsPerColumn());
        menu.addEntry(subMenu, text);    // `menu` owns the sub-menu
        return subMenu;
    }

    void addItems(COptionMenu& menu, int parent)
    {
        for (int item : under(parent)) {
            const std::string text = textOf(entries[item]);
            if (!under(item).empty()) {
                addItems(*addSubMenu(menu, text), item);
                continue;
            }
            menu.addEntry(text);
            if (text == current) {
                menu.setCurrent(menu.getNbEntries() - 1);
                holder = &menu;
            }
        }
    }

    void listBesideCurrent(COptionMenu& heading) const
    {
        for (int i = 0; i < holder->getNbEntries(); ++i) {
            const std::string& text = holder->getEntry(i);
            if (holder->getSubMenu(i) || holder->isSeparator(i) || text == textOf(entries[0]))
                continue;
            heading.addEntry(text);
            if (text == current)
                heading.setCurrent(heading.getNbEntries() - 1);
        }
    }

    const std::vector<PopupItem>& entries;
    const std::string current;
    std::vector<std::vector<int>> children;    // indices of the items in the root menu, then under each entry
    COptionMenu* holder = nullptr;             // the menu with the current choice
};

}

CoreEdmn::CoreEdmn(CorePpwr* instance, int number, const SkinLayout& layout)
    : instance(instance), number(number), area(areaOf(layout)),
      withHeading(layout[SkinLayout::presetsMenuDisableLast] <= 0)
{
}

CoreEdmn::~CoreEdmn()
{
    close();
}

void CoreEdmn::open(CoreSptr<CoreFrme> onFrame, CControlListener* listener)
{
    {
        Hold hold(lock);
        frame = std::move(onFrame);
        root = std::make_unique<COptionMenu>(CRect(), listener, firstTag + number, COptionMenu::kCheckStyle);
        frame->addView(root.get());
    }
    updte();
}

void CoreEdmn::close()
{
    Hold hold(lock);
    if (!frame)
        return;
    frame->setmn(number);
    root.reset();
    frame.reset();
}

void CoreEdmn::updte()
{
    Hold hold(lock);
    if (up)
        outdated = true;
    else if (frame)
        takeOver();
}

void CoreEdmn::takeOver()
{
    CoreCnst::POPMENUSTATELOC state;
    std::vector<PopupItem> entries;
    if (readRecord(instance, PanelProperty::menuState + number, state) && state.active)
        entries = readEntries();
    if (entries.empty()) {
        frame->setmn(number);
        return;
    }

    heading = entries[0];
    root->removeAllEntry();
    root->setNbItemsPerColumn(state.itemsPerColumn);
    MenuTree(entries).fill(*root, withHeading);

    const bool inCells = area.isEmpty();
    const CRect cells(state.x, state.y, state.x + state.width, state.y + state.height);
    frame->setmn(number, inCells ? cells : area, inCells,
                 [this](const CPoint& corner) { return popUp(corner); });
}

// Reads the size, then the entries. If the display replaces the entries between these two reads, some may be
// missing. The display then reports the change, and all entries are read again.
std::vector<PopupItem> CoreEdmn::readEntries() const
{
    const int id = PanelProperty::menuItems + number;
    unsigned size = 0;
    instance->wgprp(id, 0, 0, nullptr, &size);
    std::vector<PopupItem> entries(size / sizeof(PopupItem));
    entries.resize(readRecords(instance, id, std::span(entries)));
    return entries;
}

bool CoreEdmn::popUp(const CPoint& corner)
{
    {
        Hold hold(lock);
        up = true;
    }
    root->setViewSize({corner.x, corner.y, corner.x, corner.y});
    root->onMouseDown(corner, kLButton);
    const bool chosen = root->getLastResult() >= 0;

    Hold hold(lock);
    up = false;
    if (std::exchange(outdated, false))
        takeOver();
    return chosen;
}

void CoreEdmn::setrs()
{
    int index = -1;
    COptionMenu* const menu = root ? root->getLastItemMenu(index) : nullptr;
    if (!menu)
        return;
    menu->setCurrent(index);
    const std::string& text = menu->getEntry(index);
    if (text == "0")    // the entry stands for no value
        return;
    PopupItem choice{.parent = heading.parent};
    text.copy(choice.text, sizeof choice.text - 1);
    writeRecord(instance, PanelProperty::menuChoice + number, choice);
}
