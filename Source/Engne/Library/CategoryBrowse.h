#pragma once

#include "SlotTable.h"

#include <span>

// Browses programs by category. A path holds one category for each of three levels. At the current level, the
// user chooses among the categories of all programs that match the previous levels. CoreMmry calls this class
// while it holds its lock.
class CategoryBrowse {
public:
    // Searches from slot `start` on, in steps of `step`, for a program whose first categories are
    // `categories`. Returns its slot, or 0 if no program matches. Without `categories`, the search wraps from
    // the last slot to slot 0. With `categories`, a backward search that passes slot 0 continues forward from
    // there.
    static int next(SlotTable& slots, int start, int step, std::span<const CoreAnsx> categories);
    int next(SlotTable& slots, int start, int step) const;    // uses the path's categories up to `level`

    // `list` and listTop list the categories at the current level or at the top, and return how many there
    // are. `listed` returns a category of the last list.
    int list(SlotTable& slots) { return list(slots, level); }
    int listTop(SlotTable& slots) { return list(slots, 0); }
    CoreAnsx listed(int index) const;

    void choose(int atLevel, const CoreAnsx& category);    // sets a level's category, and goes to that level
    int move(int levels);    // moves along the path by `levels`; returns the new level
    void push();             // saves the path and goes to its top
    void pop();              // goes back to the saved path

private:
    using Path = std::array<CoreAnsx, 3>;
    int list(SlotTable& slots, int atLevel);

    Path path;
    Path savedPath;
    int level = 0;
    int savedLevel = 0;
    std::vector<CoreAnsx> names;
};
