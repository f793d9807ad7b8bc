#include "CategoryBrowse.h"

#include "CoreButl.h"

#include <algorithm>
#include <set>

namespace {

constexpr int levels = 3;

CoreAnsx plain(const CoreAnsx& category)
{
    return category.UpperCase().Trim();
}

bool startsWith(const CoreMelc& program, std::span<const CoreAnsx> categories)
{
    return std::ranges::equal(categories, std::span(program.categories).first(categories.size()), {}, {},
                              plain);
}

}

int CategoryBrowse::next(SlotTable& slots, int start, int step, std::span<const CoreAnsx> categories)
{
    const int count = slots.size();
    int slot = start < 0 ? count - 1 : start >= count ? 0 : start;
    slot = std::max(slot, 0);
    for (int looks = 0; looks < 2 * std::max(count, 1); ++looks) {
        const CoreMelc* program = slots.program(slot);
        if (program && startsWith(*program, categories))
            return slot;
        slot += step;
        if (slot >= count && !categories.empty())
            return 0;
        if (slot < 0 || slot >= count) {
            slot = 0;
            if (!categories.empty())
                step = 1;
        }
    }
    return 0;
}

int CategoryBrowse::next(SlotTable& slots, int start, int step) const
{
    Path wanted;
    std::ranges::transform(path, wanted.begin(), &CoreAnsx::Trim);
    const bool anywhere = path[0] == "0";
    return next(slots, start, step, std::span(wanted).first(anywhere ? 0 : level + 1));
}

int CategoryBrowse::list(SlotTable& slots, int atLevel)
{
    Path wanted;
    std::ranges::transform(path, wanted.begin(), plain);
    std::set<CoreAnsx> found;
    slots.forEachProgram([&](int, const CoreMelc& program) {
        const CoreAnsx name = plain(program.categories[atLevel]);
        if (name != "" && startsWith(program, std::span(wanted).first(atLevel)))
            found.insert(name);
    });
    names.assign(found.begin(), found.end());
    return static_cast<int>(names.size());
}

CoreAnsx CategoryBrowse::listed(int index) const
{
    return index >= 0 && index < static_cast<int>(names.size()) ? names[index] : CoreAnsx();
}

void CategoryBrowse::choose(int atLevel, const CoreAnsx& category)
{
    if (atLevel < 0 || atLevel >= levels)
        return;
    path[atLevel] = category;
    level = atLevel;
}

int CategoryBrowse::move(int steps)
{
    return level = std::clamp(level + std::clamp(steps, -levels, levels), 0, levels - 1);
}

void CategoryBrowse::push()
{
    std::copy_n(path.begin(), level, savedPath.begin());
    savedLevel = level;
    level = 0;
}

void CategoryBrowse::pop()
{
    level = savedLevel;
    std::copy_n(savedPath.begin(), level, path.begin());
}
