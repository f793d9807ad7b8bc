#pragma once

#include "CoreDysm.h"

#include <algorithm>
#include <vector>

// A copy of a model's list as plain numbers, fast enough for a search at every sample. After a change of the
// list, make a new copy.
class LevelTable {
public:
    explicit LevelTable(const CoreList<CoreDysm::CoreStlc>& list)
    {
        for (int i = 0; i < list.size(); ++i)
            entries.push_back({list[i]->key.ToDouble() - halfDigit, list[i]->weight, list[i]->csv});
    }
    bool empty() const { return entries.empty(); }

    // Returns the index of the entry whose band contains a level. A band begins at the weight of the entry
    // below. The last band has no upper end.
    int at(double level) const { return std::min(entriesUpTo(level), last()); }
    // Returns the value of the entry with this index. For −1, which `at` returns if the list is empty, the
    // value is 0.
    double valueOf(int entry) const { return entry < 0 ? 0 : entries[entry].value; }

    // Returns the value at a level, interpolated between the two entries around it. The formula is only exact
    // if the weights of these entries differ by 1.
    double between(double level) const
    {
        if (empty())
            return 1;
        const int above = entriesUpTo(level);
        const Entry& from = entries[std::max(above, 1) - 1];
        const Entry& to = entries[std::min(above, last())];
        const double way = std::abs(level - from.weight);
        return (1 - way) * from.value + way * to.value;
    }

private:
    // Half of a sort key's last decimal. This is subtracted from each key, so that a level also reaches a key
    // that was rounded up.
    static constexpr double halfDigit = 0.5e-10;

    struct Entry {
        double key, weight, value;
    };
    int last() const { return static_cast<int>(entries.size()) - 1; }
    int entriesUpTo(double level) const
    {
        const double key = level + CoreButl::dCsortscale;
        const bool same =
            (found == 0 || entries[found - 1].key <= key) && (found > last() || key < entries[found].key);
        if (!same)
            found =
                static_cast<int>(std::ranges::upper_bound(entries, key, {}, &Entry::key) - entries.begin());
        return found;
    }

    std::vector<Entry> entries;
    mutable int found = 0;    // result of the last search; often still right, as levels change slowly
};
