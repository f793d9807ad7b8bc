/*
 * Looks up times and gains by level in a model's lists, prints the gain curve as text, and moves
 * the limits of the entries' bands. The lookups make a new LevelTable from the list in each call,
 * so they follow earlier calls of `change`.
 */
#include "CoreDysm.h"

#include "LevelTable.h"

namespace {

CoreAnsx lineOf(double decibels, const LevelTable& gains)
{
    const auto number = [](double value) { return CoreAnsx::_FloatToStrF(value, 0, 0, 3) + ";"; };
    // The table holds linear gains, so 0.5 is printed as about −6 decibels.
    return number(decibels) + number(decibelsOf(gains.between(decibels))) + "\n";
}

// The sort key depends on the weight, so the entry is copied, removed and inserted again under its
// new key. Its index can change by this.
void move(CoreList<CoreDysm::CoreStlc>& list, int index, double weight)
{
    CoreDysm::CoreStlc entry = *list[index];
    entry.key = CoreButl::order(weight, CoreButl::dCsortscale);
    entry.weight = weight;
    list.unset(index);
    *list.bnset(entry.key) = entry;
}

}

CoreAnsx CoreDysm::CoreStlc::dbg2_() const
{
    return " ITEM:" + item + " WEIGHT:" + prtvl(weight) + " CSV:" + prtvl(csv);
}

double CoreDysm::tau__(double level, iCrawtypes rt, int& index) const
{
    const LevelTable times(lists[rt]);
    index = times.at(level);
    return times.valueOf(index);
}

double CoreDysm::dbvca(double db) const
{
    return LevelTable(lists[iCrawvca]).between(db);
}

// The level is the magnitude of the single sample, so attack and release times play no part here.
void CoreDysm::vca__(CoreArry<double>& samples) const
{
    const LevelTable gains(lists[iCrawvca]);
    for (double& sample : samples)
        sample *= gains.between(decibelsOf(std::abs(sample)));
}

CoreAnsx CoreDysm::dgvca(double start, double end, double step) const
{
    const LevelTable gains(lists[iCrawvca]);
    CoreAnsx text;
    // Without the check of `step`, a step of 0 would never reach `end`. Now it gives an empty
    // text.
    for (double decibels = start; decibels < end && step > 0; decibels += step)
        text += lineOf(decibels, gains);
    return text;
}

CoreAnsx CoreDysm::dgvc2(double start, double end, double step) const
{
    const LevelTable gains(lists[iCrawvca]);
    CoreAnsx text;
    for (double amplitude = start; amplitude < end && step > 0; amplitude += step)
        text += lineOf(decibelsOf(amplitude), gains);
    return text;
}

void CoreDysm::change(iCrawtypes rt, int index, double weight)
{
    CoreList<CoreStlc>& list = lists[rt];
    if (!list[index])
        return;
    // An attack entry's own weight is the upper end of its band, so the entry itself moves.
    if (rt == iCrawtau1) {
        move(list, index, weight);
        return;
    }

    // For releases and gains, moves the lower end of the entry's band of levels: the weight of the entry
    // below.
    if (index < 2)
        return;
    // With an index of 3, entry 2 receives the weight.
    move(list, index - 1, weight);
    for (int i = index - 1; i >= 0; --i)
        if (list[i]->weight > weight)
            move(list, i, list[i]->weight - 1);
}
