#pragma once

#include "CoreNode.h"
#include "PanelRecords.h"

#include <optional>

// A pop-up menu: a tree whose nodes are named by the entries' texts, and its place on the display.
class CoreDsmn {
public:
    void clear() { root.getcn().clear(); }
    CoreNode* adden(const CoreAnsx& text, CoreNode* parent = nullptr);    // null: at the top
    void takeEntries(CoreDsmn& from);                                     // in place of its own
    CoreAnsx gettx() const;                                               // as XML
    int getnn() const { return countBelow(root); }
    CoreAnsx entryOf(int program) const;    // empty without one; any thread

    void defne(int x, int y, int width, int height);
    void getdf(int& x, int& y, int& width, int& height) const;
    bool ishre(int atX, int atY) const;    // with all its edges

    // The table that editors read: the heading, the entries, the current choice.
    void setpd(CoreCnst::CorePmcd* newTable) { table = newTable; }
    int pushd(const CoreAnsx& heading, const CoreAnsx& choice) const;    // how many there are
    int pushd(CoreCnst::CorePmcd* into, const CoreAnsx& heading, const CoreAnsx& choice) const;

private:
    static int countBelow(const CoreNode& node);

    CoreNode root{"ROOT"};
    mutable CoreSmph replacing;
    int x = 0, y = 0, width = 0, height = 0;
    CoreCnst::CorePmcd* table = nullptr;
};

// A text as a menu's table holds it.
CoreAnsx menuText(const CoreAnsx& text);

// Which program an entry stands for, as the library writes it: "12 - Plate".
std::optional<int> programOf(const CoreAnsx& entry);
