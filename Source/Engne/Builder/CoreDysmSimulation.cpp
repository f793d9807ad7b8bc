#include "CoreDysm.h"

#include "ModelPlayer.h"

namespace {

using Hints = CoreArrd<CoreDysm::CoreHtlc>;

// Returns the hint of an entry. Adds hints up to the entry's index if they are missing.
CoreDysm::CoreHtlc& hintAt(Hints& hints, int entry)
{
    while (std::ssize(hints) <= entry) {
        const int next = static_cast<int>(hints.size());
        hints[next].index = next;
    }
    return hints[entry];
}

// Finds the samples at which the follower's level enters and leaves the band of each entry, and stores them
// in `hints`. If the level enters a band several times, hints for attacks use the first time, and hints for
// releases the last one.
struct Marks {
    Hints& hints;
    const bool keepsFirst;
    int lastEntry = 0;
    double lastTime = -1;

    void add(int sample, int entry, double time)
    {
        const bool enters = entry != lastEntry || time != lastTime;
        if (enters && !(keepsFirst && hintAt(hints, entry).valid)) {
            CoreDysm::CoreHtlc& entered = hintAt(hints, entry);
            entered.valid = true;
            entered.index = entry;
            entered.taustart = sample;
            hintAt(hints, lastEntry).tauend = sample - 1;
        }
        lastTime = time;
    }
};

}

void CoreDysm::simlt(int rate, double levelin, double levelref, CoreArry<double>& x, int type, bool timescale)
{
    for (Hints& list : hints)
        list.reset();
    ModelPlayer player(pool, *this, {rate, levelin - levelref, type, timescale});
    const auto& [attacks, releases, gains] = player.tables;
    if (attacks.empty() || releases.empty() || gains.empty())
        return;

    Marks attackMarks{hints[iCrawtau1], true};
    Marks releaseMarks{hints[iCrawtau2], false};
    bool started = false;
    for (int i = 0; i + 1 < std::ssize(x); ++i) {
        started = started || x[i] != 0;
        const double level = player.level();
        const auto follow = [&](const LevelTable& times, Marks& marks, ModelPlayer::Time& time) {
            const int entry = times.at(level);
            if (started)
                marks.add(i, entry, times.valueOf(entry));
            marks.lastEntry = entry;
            time.set(times.valueOf(entry));
        };
        follow(attacks, attackMarks, player.attack);
        follow(releases, releaseMarks, player.release);

        x[i] = player.prcss(x[i]);
    }
}
