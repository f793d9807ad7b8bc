/*
 * Creates the hints, which say in what range of samples an entry's time can be fitted and what
 * peak should be reached there, and prepares them for fitting. hntms derives the ranges from a
 * list of times, hntsz stretches them, and hintm moves their ends to a peak of the response and
 * measures the targets. hintm can also reorder the model's list through lowerEntriesWithoutHint,
 * which keeps the hints' indices in step. hntsz and hintm work on the current values, so repeated
 * calls add up unless the caller restores the hints and the list.
 */
#include "CoreDysm.h"

#include "CoreButl.h"
#include "Levels.h"

#include <algorithm>
#include <vector>

CoreAnsx CoreDysm::CoreHtlc::debug(int rate) const
{
    const auto range = [](auto from, auto to) { return CoreAnsx(from) + " - " + to + ") "; };
    const auto seconds = [&](int sample) { return static_cast<double>(sample) / rate; };
    return CoreAnsx(valid ? "V" : "-") + " INDEX:" + index + " TARGETVALUE:" + targetvalue + " (" +
           decibelsOf(targetvalue) + ") " + " PER(" + range(perstart, perend) + " TAU(" +
           range(taustart, tauend) + " (" + range(seconds(taustart), seconds(tauend));
}

void CoreDysm::dbght(iCrawtypes rt, int rate, const CoreAnsx& header, CoreAnsx& log)
{
    log += header;
    for (unsigned i = 0; i < hints[rt].size(); ++i)
        log += hints[rt][i].debug(rate) + "\n";
    log += "\n";
}

void CoreDysm::hntsz(iCrawtypes rt, double factor)
{
    // This type has no time ranges to stretch.
    if (rt == iCrawvca)
        return;
    CoreArrd<CoreHtlc>& marks = hints[rt];
    const int count = static_cast<int>(marks.size());
    const auto growthOf = [&](const CoreHtlc& hint) {
        const int length = hint.tauend - hint.taustart;
        return CoreButl::toint(length * factor) - length;
    };

    int shift = 0;
    if (rt == iCrawtau1) {
        for (int i = 0; i < count; ++i) {
            if (!marks[i].valid)
                continue;
            // Stretching one range moves all later ones. With a factor of 1.1, the ranges 0 to
            // 1000 and 1000 to 1500 become 0 to 1100 and 1100 to 1650, so they still touch.
            const int growth = growthOf(marks[i]);
            marks[i].taustart += shift;
            shift += growth;
            marks[i].tauend += shift;
        }
        return;
    }

    // In a release, the level falls from the last entry to the first, so the hints are in reverse order of
    // time. The latest valid hint gets the length of the valid hint that precedes it in time.
    int lowest = 0;
    while (lowest < count - 1 && !marks[lowest].valid)
        ++lowest;
    // If only the last of several hints is valid, no other precedes it in time whose length it
    // could take. With 0 here, it's stretched like the others.
    if (lowest == count - 1)
        lowest = 0;
    int lastLength = 0;
    for (int i = count - 1; i >= lowest; --i) {
        CoreHtlc& hint = marks[i];
        if (!hint.valid)
            continue;
        const int growth = growthOf(hint);
        hint.taustart += shift;
        shift += growth;
        hint.tauend = i == lowest ? hint.taustart + lastLength : hint.tauend + shift;
        lastLength = hint.tauend - hint.taustart;
    }
}

bool CoreDysm::hintm(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, CoreAnsx&,
                     bool adjust)
{
    CoreArrd<CoreHtlc>& marks = hints[rt];
    for (unsigned i = 0; i < marks.size(); ++i)
        marks[i].valid = marks[i].valid && marks[i].taustart < marks[i].tauend;
    // Must follow the check above, because entries whose hints have just become invalid are
    // lowered, too.
    if (adjust)
        lowerEntriesWithoutHint(rt);

    // The absolute value of a tone peaks once in each half period, so this length is enough to
    // find a peak. With 24 samples and an end at 1000, samples 976 to 999 are searched. A peak at
    // 985 becomes the new end, and the target is measured from 961 up to 985.
    const int half = CoreButl::toint(CoreButl::tpfud(rate, period) * 0.5);
    for (unsigned i = 0; i < marks.size(); ++i) {
        CoreHtlc& hint = marks[i];
        if (!hint.valid)
            continue;

        const int end = hint.tauend;
        double peak = 0;
        for (int j = end - half; j < end; ++j) {
            // A range outside the response stops the method. Hints handled before this one keep
            // their new values.
            if (!response.holds(j))
                return false;
            if (std::abs(response[j]) > peak) {
                peak = std::abs(response[j]);
                hint.tauend = j;
            }
        }
        hint.perend = hint.tauend;
        hint.perstart = hint.perend - half;
        hint.targetvalue = getgn(response, hint.perstart, hint.perend);
    }
    return true;
}

// Lowers the weight of each entry without a valid hint by 1 and sorts the list again. Of the
// weights 0.2, 0.5 and 0.8, if only the second has no hint, the new order is -0.5, 0.2, 0.8. upraw
// removes elements whose weight is below 0.
void CoreDysm::lowerEntriesWithoutHint(iCrawtypes rt)
{
    CoreList<CoreStlc>& list = lists[rt];
    CoreArrd<CoreHtlc>& marks = hints[rt];
    std::vector<bool> hasHint(list.size());
    for (unsigned i = 0; i < marks.size(); ++i)
        if (marks[i].valid && list[marks[i].index])
            hasHint[marks[i].index] = true;

    struct Moved {
        CoreStlc entry;
        int from;
    };
    std::vector<Moved> sorted;
    for (int i = 0; i < list.size(); ++i) {
        CoreStlc entry = *list[i];
        entry.weight -= hasHint[i] ? 0 : 1;
        entry.key = CoreButl::order(entry.weight, CoreButl::dCsortscale);
        sorted.push_back({entry, i});
    }
    std::ranges::stable_sort(
        sorted, {}, [](const Moved& moved) -> auto& { return moved.entry.key; });

    // Maps old positions to new ones. In the example above it holds 1, 0, 2, so a hint for entry 0
    // now refers to entry 1.
    std::vector<int> places(sorted.size());
    for (size_t i = 0; i < sorted.size(); ++i) {
        *list[static_cast<int>(i)] = sorted[i].entry;
        places[sorted[i].from] = static_cast<int>(i);
    }
    for (unsigned i = 0; i < marks.size(); ++i)    // the hints' entries have new indices
        if (list[marks[i].index])
            marks[i].index = places[marks[i].index];

    // The highest attack entry isn't fitted. The weight −1 makes upraw remove it from the document.
    if (rt == iCrawtau1 && !sorted.empty())
        list[list.size() - 1]->weight = list[list.size() - 1]->csv = -1;
}

// While there are fewer intervals than hints, halves the longest interval other than the first.
bool CoreDysm::hntms(CoreArry<double>* times, int rate, iCrawtypes rt, CoreAnsx& log)
{
    if (!times)
        return false;

    const int count = static_cast<int>(hints[rt].size());
    bool complete = count == 0;
    while (!complete) {
        const int intervals = static_cast<int>(times->size()) - 1;
        double middle = 0;
        int longest = 0;
        // Assigns the earliest interval to the last hint. All hints are filled again in each
        // round, because a new time shifts the intervals after it.
        for (int i = 0; i < std::min(intervals, count); ++i) {
            const double start = (*times)[i];
            const double end = (*times)[i + 1];
            CoreHtlc& hint = hints[rt][count - 1 - i];
            hint = {.valid = true,
                    .index = count - 1 - i,
                    .taustart = CoreButl::toint(start * rate),
                    .tauend = CoreButl::toint(end * rate)};
            if (i > 0 && hint.tauend - hint.taustart > longest) {
                longest = hint.tauend - hint.taustart;
                middle = start + (end - start) * 0.5;
            }
        }
        if (intervals >= count)
            break;

        // Appends the new time, then rotates it to its sorted place. For four hints, the times 0,
        // 1, 3 first become 0, 1, 2, 3 and then 0, 1, 1.5, 2, 3.
        times->grow_(times->size() + 1, middle);
        std::rotate(std::lower_bound(times->begin(), times->end() - 1, middle), times->end() - 1,
                    times->end());
        complete = longest == 0;    // ends the loop if there was no interval to halve
    }
    dbght(rt, rate, "HINTMARKER start\n", log);
    return true;
}
