#pragma once

#include "CControl.h"

#include <string>
#include <vector>

// A pop-up menu or sub-menu. Texts are Latin-1. An entry without a sub-menu is a separator if its text starts
// with "-". The caller must not change the entries while the menu is open.
class COptionMenu : public CControl {
public:
    static constexpr long kCheckStyle = 0x400;    // the current entry has a tick

    COptionMenu(const CRect& size, CControlListener* listener, long tag, long style = 0);
    ~COptionMenu() override;

    void addEntry(const std::string& text);
    void addEntry(COptionMenu* subMenu, const std::string& text);    // takes over the caller's reference
    void removeAllEntry();

    int getNbEntries() const { return static_cast<int>(entries.size()); }
    // If there is no entry at `index`, the next three return an empty text, null or false.
    const std::string& getEntry(int index) const;
    COptionMenu* getSubMenu(int index) const;    // returns null for a plain entry
    bool isSeparator(int index) const;

    bool setCurrent(int index);    // sets the ticked entry, −1 for none; returns false for an invalid index
    bool hasTick(int index) const { return style & kCheckStyle && index == current; }

    void setNbItemsPerColumn(int count) { itemsPerColumn = count; }    // 0: as few columns as possible
    int getNbItemsPerColumn() const { return itemsPerColumn; }

    // Opens the menu at the top left corner of its view, and returns when the menu has closed. If the user
    // has chosen an entry, here or in a sub-menu, this menu's listener is notified.
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;

    // Return the index of the entry that the user chose last, and its menu or sub-menu. If the menu was
    // dismissed, they are −1 and null.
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
