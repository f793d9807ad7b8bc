#pragma once

#include "CoreDysm.h"

#include <algorithm>
#include <vector>

// The steps of a list as plain numbers, for a search at every sample. It is a copy: make it anew when the
// list has changed.
class StepTable {
public:
    explicit StepTable(const CoreList<CoreDysm::CoreStlc>& list)
    {
        for (int i = 0; i < list.size(); ++i)
            steps.push_back({list[i]->key.ToDouble() - halfDigit, list[i]->weight, list[i]->csv});
    }
    bool empty() const { return steps.empty(); }

    // The step whose band holds a level. It begins at the weight of the step before; the last one has no end.
    int at(double level) const { return std::min(stepsUpTo(level), last()); }
    double valueOf(int step) const { return step < 0 ? 0 : steps[step].value; }    // -1 is that of no steps

    // The value between the two steps around a level. It moves by their difference for each 1 of level,
    // however far apart they lie.
    double between(double level) const
    {
        if (empty())
            return 1;
        const int above = stepsUpTo(level);
        const Step& from = steps[std::max(above, 1) - 1];
        const Step& to = steps[std::min(above, last())];
        const double way = std::abs(level - from.weight);
        return (1 - way) * from.value + way * to.value;
    }

private:
    // Lists sort by texts with ten decimals: a level counts as equal to a key that it would be rounded to.
    static constexpr double halfDigit = 0.5e-10;

    struct Step {
        double key, weight, value;
    };
    int last() const { return static_cast<int>(steps.size()) - 1; }
    int stepsUpTo(double level) const
    {
        const double key = level + CoreButl::dCsortscale;
        const bool same =
            (found == 0 || steps[found - 1].key <= key) && (found > last() || key < steps[found].key);
        if (!same)
            found = static_cast<int>(std::ranges::upper_bound(steps, key, {}, &Step::key) - steps.begin());
        return found;
    }

    std::vector<Step> steps;
    mutable int found = 0;    // by the last search: levels move slowly
};
