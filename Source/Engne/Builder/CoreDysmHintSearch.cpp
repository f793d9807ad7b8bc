#include "CoreDysm.h"

#include "CoreButl.h"
#include "Levels.h"

#include <algorithm>
#include <vector>

namespace {

using Hints = CoreArrd<CoreDysm::CoreHtlc>;
using List = CoreList<CoreDysm::CoreStlc>;

// Iterates over a response in windows of two periods of the test tone.
struct Windows {
    Windows(const CoreArry<double>& response, int rate, int period, int start)
        : response(response), period(CoreButl::tpfud(rate, period)), start(start)
    {
        endAfter(start / (2 * this->period));
    }
    explicit operator bool() const { return end < std::ssize(response); }
    void next()
    {
        start = std::max(start, end);
        endAfter(start * (0.5 / period));
    }
    double peak() const { return CoreDysm::getgn(response, start, end); }

    const CoreArry<double>& response;
    const double period;    // length of the tone's period, in samples
    int start;
    int end = 0;

private:
    void endAfter(double windows)
    {
        end = std::max(CoreButl::toint((windows + 1) * (2 * period)), start + 1);
    }
};

void place(CoreDysm::CoreHtlc& hint, const Windows& window)
{
    hint.targetvalue = window.peak();
    hint.perstart = window.start;
    hint.perend = hint.tauend = window.end;
}

struct Targets {
    double lowest = 1, highest = 0;
    int count = 0;
    int last = 0;    // index of the last valid hint
};
Targets targetsOf(Hints& hints)
{
    Targets targets;
    for (unsigned i = 0; i < hints.size(); ++i) {
        if (!hints[i].valid)
            continue;
        targets.lowest = std::min(targets.lowest, hints[i].targetvalue);
        targets.highest = std::max(targets.highest, hints[i].targetvalue);
        targets.last = static_cast<int>(i);
        ++targets.count;
    }
    return targets;
}

// Saves the hints and the model's list before a search, so that each trial can start from the original ones.
class Before {
public:
    Before(Hints& hints, List& list) : hints(hints), list(list)
    {
        for (unsigned i = 0; i < hints.size(); ++i)
            savedHints.push_back(hints[i]);
        for (int i = 0; i < list.size(); ++i)
            savedEntries.push_back(*list[i]);
    }
    void restore()
    {
        for (unsigned i = 0; i < savedHints.size(); ++i)
            hints[i] = savedHints[i];
        for (int i = 0; i < std::ssize(savedEntries); ++i)
            *list[i] = savedEntries[i];
    }

private:
    Hints& hints;
    List& list;
    std::vector<CoreDysm::CoreHtlc> savedHints;
    std::vector<CoreDysm::CoreStlc> savedEntries;
};

// Searches for better positions of the hints. A hint is a range of samples, and its target is the response's
// peak at the end of this range. Each pass stretches the ranges by a growing factor. The first pass finds the
// lowest or highest target. The second pass stops when a target is within `tolerance` of it.
struct Search {
    CoreDysm& model;
    const CoreDysm::iCrawtypes rt;
    const CoreArry<double>& response;
    const int rate, period, iterationLimit;
    const double tolerance;    // decibels
    Before before{model.hints[rt], model.lists[rt]};

    bool stretch(double factor, bool adjust)
    {
        CoreAnsx unused;
        before.restore();
        model.hntsz(rt, factor);
        return model.hintm(rt, response, rate, period, unused, adjust);
    }

    // Searches for the lowest target of an attack. Returns the factor by which the hints should be stretched:
    // the last one that didn't stop a pass, or 1. A pass also stops if a hint ends after the sample `end`.
    double lowestAttack(int end)
    {
        double best = 1, lowest = 0;
        for (const bool secondPass : {false, true}) {
            const double threshold = decibelsOf(lowest) + tolerance;
            lowest = 1;
            double factor = 1;
            for (int i = 0; i < iterationLimit; ++i) {
                stretch(factor *= growth, false);
                if (lastEnd() > end)
                    break;
                lowest = std::min(lowest, targetsOf(model.hints[rt]).lowest);
                if (secondPass && decibelsOf(lowest) < threshold)
                    return best;
                best = factor;
            }
        }
        return best;
    }

    // Searches for the highest target of a release. Afterwards, the hints are stretched by the last factor
    // that was tried.
    void highestRelease()
    {
        double highest = 0;
        for (const bool secondPass : {false, true}) {
            const double threshold = decibelsOf(highest) - tolerance;
            highest = 0;
            double factor = 1;
            for (int i = 0; i < iterationLimit && stretch(factor *= growth, true); ++i) {
                highest = std::max(highest, targetsOf(model.hints[rt]).highest);
                if (secondPass && decibelsOf(highest) > threshold)
                    return;
            }
        }
    }

private:
    static constexpr double growth = 1.1;

    int lastEnd() const
    {
        int last = 0;
        for (unsigned i = 0; i < model.hints[rt].size(); ++i)
            last = std::max(last, model.hints[rt][i].tauend);
        return last;
    }
};

}

void CoreDysm::hntm2(iCrawtypes rt, const CoreArry<double>& response, int rate, double gaptime, int period,
                     CoreAnsx& log, int iterationLimit, double tolerance, bool attackSearch,
                     bool releaseSearch)
{
    const auto search = [&] { return Search{*this, rt, response, rate, period, iterationLimit, tolerance}; };
    if (rt == iCrawtau1 && attackSearch) {
        const int end = static_cast<int>(response.size()) - CoreButl::toint(gaptime * 1.5 * rate);
        Search attacks = search();
        attacks.stretch(attacks.lowestAttack(end), true);
        hntm4(rt, response, rate, period);
    } else if (rt == iCrawtau1) {
        hintm(rt, response, rate, period, log, true);
    } else {
        dbght(rt, rate, "HINTMARKER start\n", log);
        hintm(rt, response, rate, period, log, true);
        dbght(rt, rate, "HINTMARKER pre\n", log);
        if (releaseSearch) {
            search().highestRelease();
            double floor = 0;
            hntm3(rt, response, rate, period, floor);
            hntm3(rt, response, rate, period, floor);
        }
    }
    dbght(rt, rate, "HINTMARKER\n", log);
}

// Spaces the hints' target levels evenly. Then moves the ends of the hints' time ranges to where the response
// falls below these levels.
void CoreDysm::hntm4(iCrawtypes rt, const CoreArry<double>& response, int rate, int period)
{
    Hints& marks = hints[rt];
    const int count = static_cast<int>(marks.size());
    const Targets targets = targetsOf(marks);
    double decibels = decibelsOf(targets.highest);
    const double spacing = (decibels - decibelsOf(targets.lowest)) / (count - 1);
    for (int i = 0; i < count; ++i, decibels -= spacing) {
        marks[i].valid = true;
        marks[i].targetvalue = gainOf(decibels);
    }

    int i = 0;
    bool above = false;
    for (Windows window(response, rate, period, marks[0].taustart); window; window.next()) {
        const double peak = window.peak();
        above = above || peak > marks[i].targetvalue;
        if (!above || peak >= marks[i].targetvalue)
            continue;
        place(marks[i], window);
        if (++i >= count)
            return;
        marks[i].taustart = window.end + 1;
    }
}

// Spaces the hints' target levels evenly. Then moves the ends of the hints' time ranges to where the response
// rises above these levels.
void CoreDysm::hntm3(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, double& floor)
{
    Hints& marks = hints[rt];
    const Targets targets = targetsOf(marks);
    const double lowest = floor > 0 ? floor + (targets.lowest - floor) * 0.5 : targets.lowest;
    double decibels = decibelsOf(lowest);
    const double spacing = (decibelsOf(targets.highest) - decibels) / (targets.count - 1);
    for (int i = static_cast<int>(marks.size()) - 1; i >= 0; --i)
        if (marks[i].valid) {
            marks[i].targetvalue = gainOf(decibels);
            decibels += spacing;
        }

    int i = targets.last;
    bool below = false;
    floor = 1;
    for (Windows window(response, rate, period, marks[i].taustart); window; window.next()) {
        const double peak = window.peak();
        below = below || peak < marks[i].targetvalue;
        floor = std::min(floor, peak);
        if (!below || peak <= marks[i].targetvalue)
            continue;
        place(marks[i], window);
        if (i == 0)
            return;
        marks[--i].taustart = window.end + 1;
    }
}
