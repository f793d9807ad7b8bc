#include "CoreSqmp.h"

#include "CoreButl.h"

#include <algorithm>
#include <mutex>

void CoreSqmp::add__(int index, int value, int level)
{
    constexpr int highestIndex = 65535;
    if (index < 0 || index > highestIndex)
        return;
    std::lock_guard hold(lock);
    if (index >= static_cast<int>(items.size()))
        items.resize(index + 1);
    items[index] = {value, level};
}

void CoreSqmp::map__()
{
    std::lock_guard hold(lock);
    std::map<int, std::vector<int>> levels;
    for (int index = 0; index < static_cast<int>(items.size()); ++index)
        if (items[index].level >= 0)
            levels[items[index].level].push_back(index);

    selections.clear();
    const int count = static_cast<int>(levels.size());
    if (count == 0 || levels.rbegin()->first != count - 1)    // a level has no items
        return;

    // Begins at the last level, and combines each item with each selection of the later levels. If several
    // selections have the same offset, the last one is kept.
    selections[0] = Selection(count);
    for (int level = count - 1; level >= 0; --level) {
        std::map<long, Selection> longer;
        for (const int item : levels[level])
            for (auto [offset, selection] : selections) {
                selection[level] = item;
                longer[offset + items[item].value] = std::move(selection);
            }
        selections = std::move(longer);
    }
}

bool CoreSqmp::isact() const
{
    std::lock_guard hold(lock);
    return !items.empty();
}

int CoreSqmp::nexte(int offset, unsigned item) const
{
    std::lock_guard hold(lock);
    if (items.empty())
        return static_cast<int>(item);
    const auto found = selections.find(offset);
    if (found == selections.end() || item >= items.size())
        return offset;

    Selection selection = found->second;
    const int level = items[item].level;
    if (level < 0 || level >= static_cast<int>(selection.size()))
        return offset;
    selection[level] = static_cast<int>(item);
    double sum = 0;
    for (const int chosen : selection)
        sum += items[chosen].value;
    return CoreButl::toint(sum);
}

bool CoreSqmp::issel(int offset, unsigned item) const
{
    std::lock_guard hold(lock);
    const auto found = selections.find(offset);
    return found != selections.end() && std::ranges::count(found->second, static_cast<int>(item)) > 0;
}
