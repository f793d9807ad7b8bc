#pragma once

#include "CoreSmph.h"

#include <map>
#include <vector>

// Finds the program for the panel's selected program buttons, here called items. Items are grouped into
// levels, and a selection has one item of each level. The sum of their values is the selection's offset: the
// library slot of the program. Any thread may call this class.
class CoreSqmp {
public:
    void add__(int index, int value, int level);    // adds or replaces an item; call map__ afterwards
    void map__();                                   // computes the selection for each offset

    bool isact() const;    // returns whether there are items
    // Takes the selection at `offset`, selects `item` in its level, and returns the new offset. Returns
    // `offset` if that isn't possible, and `item` if there are no items.
    int nexte(int offset, unsigned item) const;
    // Returns whether the selection at `offset` contains the item.
    bool issel(int offset, unsigned item) const;

private:
    struct Item {
        int value = 0;
        int level = -1;    // from 0; -1: this entry of `items` is unused
    };
    using Selection = std::vector<int>;    // index of the selected item in each level

    mutable CoreSmph lock;
    std::vector<Item> items;
    std::map<long, Selection> selections;
};
