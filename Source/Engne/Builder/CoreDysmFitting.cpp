/*
 * Fits the attack or release times of a model so that its simulated output reaches the peaks
 * measured in a recorded response. umtch plays the input through the model sample by sample, and
 * when the level enters another table entry that has a valid hint, umtcm searches for a better
 * time for this entry. umtcm rates each candidate with umtcn, which simulates the hint's range on
 * a copy of the follower. A fitted time goes into the model's list and the player's table at once,
 * so later fits build on earlier ones. The hints must have been measured before, and fitting uses
 * them up.
 */
#include "CoreDysm.h"

#include "FollowerTypes.h"
#include "ModelPlayer.h"
#include "Report.h"

#include <cstdio>

namespace {

CoreAnsx announcement(int sample, double period, double value)
{
    return CoreAnsx("il punto di calcolo ") + sample + formatted(" (%f) ", sample * period) +
           formatted("%f ", value) + formatted("(%f)", decibelsOf(value));
}

}

struct CoreDysm::Fitting {
    const iCrawtypes rt;
    const CoreArry<double>& x;
    const double tolerance;
    const int iterationLimit;
    CoreAnsx& log;
    ModelPlayer player;
    // Refers to a member of `player` in the same object, so a Fitting must not be copied, and
    // `player` must be declared and initialized first.
    ModelPlayer::Time& time;    // the follower's time that is fitted: attack or release
    bool succeeded = false;     // whether at least one time was fitted

    int lastSample(const CoreHtlc& hint) const
    {
        return std::min(hint.tauend, static_cast<int>(x.size()) - 1);
    }
};

bool CoreDysm::umtch(iCrawtypes rt, int rate, double levelin, double levelref, CoreArry<double>& x, int type,
                     bool timescale, CoreAnsx& log, double tolerance, int iterationLimit)
{
    const bool attack = rt == iCrawtau1;
    Fitting fitting{.rt = rt,
                    .x = x,
                    .tolerance = tolerance,
                    .iterationLimit = iterationLimit,
                    .log = log,
                    .player = {pool, *this, {rate, levelin - levelref, type, timescale}},
                    .time = attack ? fitting.player.attack : fitting.player.release};
    ModelPlayer& player = fitting.player;
    // With an empty table, nothing is played or fitted, and the result is false.
    const bool playable = std::ranges::none_of(player.tables, &LevelTable::empty);

    // Types with a `make` function use a detector object, which ignores the attack and release times.
    const bool fittable = !FollowerType::of(type).make;
    if (!fittable)
        log += CoreAnsx("Type ") + type + " has no times to fit\n";

    CoreArrd<CoreHtlc>& marks = hints[rt];
    // Releases aren't fitted before the earliest valid hint begins. Without such a hint, this
    // stays at the last sample, which the loop below never reaches.
    int releaseStart = static_cast<int>(x.size()) - 1;
    for (unsigned i = 0; i < marks.size(); ++i)
        if (marks[i].valid && marks[i].taustart >= 0)
            releaseStart = std::min(releaseStart, marks[i].taustart);

    const auto fit = [&](int sample, int entry, double time) {
        for (unsigned i = 0; i < marks.size(); ++i) {
            CoreHtlc& hint = marks[i];
            if (!hint.valid || hint.index != entry)
                continue;
            // A hint whose range has already ended can't be simulated any more, so the entry keeps
            // its time.
            if (!fittable || hint.tauend < sample)
                return time;
            if (!attack)
                std::printf("%s\n", announcement(sample, 1.0 / rate, x[sample]).c_str());
            const double fitted = umtcm(fitting, sample, hint);
            // umtcm returns -1 if it finds no time; the entry's own time is used then.
            return fitted > 0 ? fitted : time;
        }
        return time;
    };

    bool started = false;
    struct Last {
        int entry = -1;
        double time = -1;
        bool operator==(const Last&) const = default;
    } lastAttack, lastRelease;
    for (int i = 0; playable && i + 1 < std::ssize(x); ++i) {
        started = started || x[i] != 0;
        const double level = player.level();

        int entry = player.tables[iCrawtau1].at(level);
        double time = player.tables[iCrawtau1].valueOf(entry);
        if (time > 0) {    // if the entry has no time, the follower keeps its current time
            if (attack && started && Last{entry, time} != lastAttack)
                time = fit(i, entry, time);
            // Remembers the time after fitting. The rebuilt table returns this time from now on,
            // so the next sample at the same entry doesn't look like a change.
            if (started)
                lastAttack = {entry, time};
            // Also needed after a fit, because the attempts leave their last candidate set in the
            // follower.
            player.attack.set(time);
        }

        entry = player.tables[iCrawtau2].at(level);
        time = player.tables[iCrawtau2].valueOf(entry);
        if (!attack && started && Last{entry, time} != lastRelease && i >= releaseStart)
            time = fit(i, entry, time);
        if (started)
            lastRelease = {entry, time};
        player.release.set(time);

        // Replaces the input by the output, one sample at a time. A fit at sample i runs before
        // this, so umtcn still finds unprocessed input from i on.
        x[i] = player.prcss(x[i]);
    }

    for (int i = 0; i < lists[rt].size(); ++i)
        log += lists[rt][i]->dbg2_() + "\n";
    return fitting.succeeded;
}

// Searches for the time at which the simulated peak meets the hint's target: first brackets it,
// then bisects. Returns the time, or -1 if neither direction of search encloses the target.
double CoreDysm::umtcm(Fitting& fitting, int start, CoreHtlc& hint)
{
    const double target = hint.targetvalue;
    const double firstTime = lists[fitting.rt][hint.index]->csv;
    double time = 0, reached = 0, levelAtEnd = 0;
    const auto attempt = [&](double candidate) {
        time = candidate;
        reached = umtcn(fitting, start, time, hint, levelAtEnd);
    };
    const auto report = [&](const char* outcome) {
        return CoreAnsx(outcome) + prtvl(time) + " - Elem: " + hint.index + " - tStart: " + start +
               " - tEnd: " + hint.tauend;
    };
    hint.valid = false;    // each hint is used only once

    // Doubles or halves the time until the target lies between the first peak (for `firstTime`) and the
    // latest one. `grows`: whether a longer time gives a higher peak.
    attempt(firstTime);
    const double firstReached = reached;
    const auto bracket = [&](bool grows) {
        time = firstTime;
        reached = firstReached;
        for (int i = 0; i <= fitting.iterationLimit; ++i) {
            // Example for a growing peak: if 0.01 gives 0.3 and the target is 0.5, this tries
            // 0.02, 0.04 and so on until the peak is at least 0.5.
            attempt(time * ((reached > target) == grows ? 0.5 : 2));
            if (firstReached > target ? reached <= target : firstReached == target || reached >= target)
                return true;
        }
        return false;
    };
    // Whether a longer time raises the peak isn't known in advance, so the opposite is tried if
    // the first assumption fails.
    const bool grows = bracket(true);
    if (!grows && !bracket(false)) {
        fitting.log +=
            report(" - ERROR: ") + " - yEnd: " + prtvl(target) + " - yEndThis: " + prtvl(reached) + "\n";
        return -1;
    }

    auto [low, high] = std::minmax({firstTime, time});
    int halvings = 0;
    for (; halvings < fitting.iterationLimit; ++halvings) {
        const double middle = low + (high - low) * 0.5;
        if (middle == time && halvings > 0) {    // the range can't be halved any more
            halvings = fitting.iterationLimit;
            break;
        }
        // In a range from 0.01 to 0.04, the first middle is 0.025. If its peak is too low and the
        // peak grows with the time, the range becomes 0.025 to 0.04. When the iterations run out,
        // the last time is accepted, and the log shows the remaining error.
        attempt(middle);
        if (std::abs(reached - target) < fitting.tolerance)
            break;
        ((grows ? reached < target : reached > target) ? low : high) = middle;
    }
    fitting.log += report(" - !VALID: ") + " - yEndThis: " + prtvl(reached) + " - yEnd: " + prtvl(target) +
                   " - err: " + prtvl(std::abs(reached - target)) + " - it: " + halvings + "\n";

    // Moves the end of the entry's band to the level that was reached. For a release, this changes the weight
    // of the entry below, but only if that weight is above 0.
    CoreList<CoreStlc>& list = lists[fitting.rt];
    if (fitting.rt == iCrawtau1 || (hint.index > 0 && list[hint.index - 1]->weight > 0))
        change(fitting.rt, hint.index, levelAtEnd);
    list[hint.index]->csv = time;
    // The table is built from the list, so this must follow both changes to the list. The rest of
    // the playback then uses the new values.
    fitting.player.tables[fitting.rt] = LevelTable(list);
    fitting.succeeded = true;
    return time;
}

// Simulates the model from `start` to the end of the hint with one candidate time, and returns the
// output's peak. `levelAtEnd` receives the follower's level just before the last sample.
double CoreDysm::umtcn(Fitting& fitting, int start, double time, const CoreHtlc& hint, double& levelAtEnd)
{
    fitting.time.set(time);
    // The copy is made after the time is set. Playback state stays untouched, so all attempts
    // start from the same level.
    CoreEnvf follower = fitting.player.driven.follower;
    const int end = fitting.lastSample(hint);
    // If the range ends at 1000 and the target was measured over 24 samples, the peak is taken
    // from samples 976 to 999.
    const int measured = end - (hint.perend - hint.perstart);

    double peak = 0;
    for (int i = start; i <= end; ++i) {
        const double sample = fitting.x.data()[i];
        levelAtEnd = follower.getou();
        follower.updte(false);
        follower.setfi(sample);
        if (i >= measured && i < end)    // only the last samples, as in the measurement of the target
            peak = std::max(peak, std::abs(fitting.player.gainAt(follower.getou()) * sample));
    }
    return peak;
}
