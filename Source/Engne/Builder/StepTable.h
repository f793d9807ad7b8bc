#pragma once

#include "CoreDysm.h"

#include <algorithm>
#include <vector>

// A copy of a model's list as plain numbers, fast enough for a search at every sample. After a change of the
// list, make a new copy.
class StepTable {
public:
    explicit StepTable(const CoreList<CoreDysm::CoreStlc>& list)
    {
        for (int i = 0; i < list.size(); ++i)
            steps.push_back({list[i]->key.ToDouble() - halfDigit, list[i]->weight, list[i]->csv});
    }
    bool empty() const { return steps.empty(); }

    // Returns the index of the step whose band contains a level. A band begins at the weight of the step
    // below. The last band has no upper end.
    int at(double level) const { return std::min(stepsUpTo(level), last()); }
    // Returns the value of the step with this index. For −1, which `at` returns if the list is empty, the
    // value is 0.
    double valueOf(int step) const { return step < 0 ? 0 : steps[step].value; }

    // Returns the value at a level, interpolated between the two steps around it. The formula is only exact
    // if the weights of these steps differ by 1.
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
    // Half of a sort key's last decimal. This is subtracted from each key, so that a level also reaches a key
    // that was rounded up.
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
    mutable int found = 0;    // result of the last search; often still right, as levels change slowly
};
