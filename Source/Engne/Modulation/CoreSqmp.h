#pragma once

#include "CoreSmph.h"

#include <map>
#include <vector>

// The map from selections to program numbers: items are grouped into levels, one of each level is chosen, and
// the values of the chosen ones add up to an offset. Any thread may call it.
class CoreSqmp {
public:
    void add__(int index, int value, int level);    // replaces an item of that index; `map__` makes it count
    void map__();                                   // finds the selection behind every offset

    bool isact() const;                            // was an item added?
    int nexte(int offset, unsigned item) const;    // the offset when this item replaces the one in its level
    bool issel(int offset, unsigned item) const;

private:
    struct Item {
        int value = 0;
        int level = -1;    // none
    };
    using Selection = std::vector<int>;    // an item for each level

    mutable CoreSmph lock;
    std::vector<Item> items;
    std::map<long, Selection> selections;
};
