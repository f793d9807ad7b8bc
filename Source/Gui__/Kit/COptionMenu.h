#pragma once

#include "CControl.h"

#include <string>
#include <vector>

// A pop-up menu, also a nested one. Texts are Latin-1; one that starts with "-" is a separator.
// Entries change only while the menu isn't up: the caller sees to that.
class COptionMenu : public CControl {
public:
    static constexpr long kCheckStyle = 0x400;    // the current entry has a tick

    COptionMenu(const CRect& size, CControlListener* listener, long tag, long style = 0);
    ~COptionMenu() override;    // with its sub-menus

    void addEntry(const std::string& text);
    void addEntry(COptionMenu* subMenu, const std::string& text);    // owned from here on
    void removeAllEntry();

    // For an index without an entry: an empty text, no menu, false.
    int getNbEntries() const { return static_cast<int>(entries.size()); }
    const std::string& getEntry(int index) const;
    COptionMenu* getSubMenu(int index) const;    // none for a plain entry
    bool isSeparator(int index) const;

    bool setCurrent(int index);    // -1: none
    bool hasTick(int index) const { return style & kCheckStyle && index == current; }

    void setNbItemsPerColumn(int count) { itemsPerColumn = count; }    // 0: all in one
    int getNbItemsPerColumn() const { return itemsPerColumn; }

    // Pops up at the top left corner of its view, and returns when the user has chosen or left. The choice is
    // kept here, also one that was made in a sub-menu, and told to the listener of this menu.
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;

    // The index chosen last, and the menu that it was chosen in; -1 and none when the menu was dismissed.
    int getLastResult() const { return lastResult; }
    COptionMenu* getLastItemMenu(int& index) const;

private:
    struct Entry {
        std::string text;
        COptionMenu* subMenu;
    };

    std::vector<Entry> entries;
    long style;
    int current = -1;
    int itemsPerColumn = 0;
    int lastResult = -1;
    COptionMenu* lastMenu = nullptr;
};
