#pragma once

#include "CoreNode.h"
#include "PanelRecords.h"

#include <optional>

// A pop-up menu: a tree of entries, and the place on the display that opens the menu, unless the skin names
// another place.
class CoreDsmn {
public:
    void clear() { root.getcn().clear(); }
    CoreNode* adden(const CoreAnsx& text, CoreNode* parent = nullptr);    // a null `parent`: at the top level
    void takeEntries(CoreDsmn& from);                 // replaces all entries with those of `from`
    CoreAnsx gettx() const;                           // returns the tree as XML
    int getnn() const { return countBelow(root); }    // returns how many entries there are
    // Returns the text of a program's entry, or an empty text. Any thread may call it.
    CoreAnsx entryOf(int program) const;

    void defne(int x, int y, int width, int height);    // sets the place, in cells
    void getdf(int& x, int& y, int& width, int& height) const;
    // Returns whether a cell is in the place, extended by one column to the right and one row below.
    bool ishre(int atX, int atY) const;

    // Editors read the menu from a table: the heading, the entries, the current choice. setpd sets the table.
    // pushd fills the table, and returns how many items it has.
    void setpd(CoreCnst::CorePmcd* newTable) { table = newTable; }
    int pushd(const CoreAnsx& heading, const CoreAnsx& choice) const;
    int pushd(CoreCnst::CorePmcd* into, const CoreAnsx& heading, const CoreAnsx& choice) const;

private:
    static int countBelow(const CoreNode& node);

    CoreNode root{"ROOT"};
    mutable CoreSmph replacing;
    int x = 0, y = 0, width = 0, height = 0;
    CoreCnst::CorePmcd* table = nullptr;
};

// Returns a text as a menu's table holds it: cut to the length of PopupItem::text.
CoreAnsx menuText(const CoreAnsx& text);

// Returns the number of an entry's program, such as 12 for "12 - Plate", or nothing for other entries.
std::optional<int> programOf(const CoreAnsx& entry);
