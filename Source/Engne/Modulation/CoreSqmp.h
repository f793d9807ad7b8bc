#pragma once

#include "CoreSmph.h"

#include <map>
#include <vector>

// Finds the program that a selection stands for. Items are grouped into levels. A selection has one item of
// each level, and the sum of the items' values is its offset: the library slot of its program. Any thread may
// call it.
class CoreSqmp {
public:
    void add__(int index, int value, int level);    // adds or replaces an item; map__ has to follow
    void map__();                                   // finds the selection behind every offset

    bool isact() const;    // returns whether there are items
    // Returns the offset that results when `item` replaces the selected item of its level, or `offset` if
    // that isn't possible. Without any items, returns `item`.
    int nexte(int offset, unsigned item) const;
    // Returns whether the selection with that offset has the item.
    bool issel(int offset, unsigned item) const;

private:
    struct Item {
        int value = 0;
        int level = -1;    // -1: there is no such item
    };
    using Selection = std::vector<int>;    // an item for each level

    mutable CoreSmph lock;
    std::vector<Item> items;
    std::map<long, Selection> selections;
};
