#pragma once

#include "SlotTable.h"

#include <span>

// Steps through programs by their categories. The path holds a category for each of three levels; the names
// to choose from are those of the programs that match the path above the current level.
class CategoryBrowse {
public:
    // The first program from `start` on, in steps, whose categories begin with these; 0 when there is none.
    // Going back past slot 0 turns round there.
    static int next(SlotTable& slots, int start, int step, std::span<const CoreAnsx> categories);
    int next(SlotTable& slots, int start, int step) const;    // along the path

    int list(SlotTable& slots) { return list(slots, level); }    // the names at the current level; how many
    int listTop(SlotTable& slots) { return list(slots, 0); }
    CoreAnsx listed(int index) const;

    void choose(int atLevel, const CoreAnsx& category);    // and makes that the current level
    int move(int levels);                                  // the new level
    void push();
    void pop();

private:
    using Path = std::array<CoreAnsx, 3>;
    int list(SlotTable& slots, int atLevel);

    Path path;
    Path savedPath;
    int level = 0;
    int savedLevel = 0;
    std::vector<CoreAnsx> names;
};
