#pragma once

#include "CoreDysm.h"

#include <algorithm>
#include <vector>

// A copy of a model's list as plain numbers, fast enough for a search at every sample. Make a new copy after
// changes of the list.
class StepTable {
public:
    explicit StepTable(const CoreList<CoreDysm::CoreStlc>& list)
    {
        for (int i = 0; i < list.size(); ++i)
            steps.push_back({list[i]->key.ToDouble() - halfDigit, list[i]->weight, list[i]->csv});
    }
    bool empty() const { return steps.empty(); }

    // Returns the step whose band contains a level. A band begins at the weight of the step before; the last
    // band has no end.
    int at(double level) const { return std::min(stepsUpTo(level), last()); }
    // Returns the value of a step that `at` has found. An empty list has only the step −1, with the value 0.
    double valueOf(int step) const { return step < 0 ? 0 : steps[step].value; }

    // Returns the value at a level, interpolated between the two steps around it as if they were 1 apart,
    // however far apart they are.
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
    // Lists are sorted by texts with ten decimals. A level counts as equal to a key if it would be rounded to
    // that key.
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
    mutable int found = 0;    // result of the last search, which often still holds, as levels move slowly
};
