#include "CoreDysm.h"

#include "ModelPlayer.h"

namespace {

using Hints = CoreArrd<CoreDysm::CoreHtlc>;

// Returns the hint of a step. Adds hints up to the step's index if they are missing.
CoreDysm::CoreHtlc& hintAt(Hints& hints, int step)
{
    while (std::ssize(hints) <= step) {
        const int next = static_cast<int>(hints.size());
        hints[next].index = next;
    }
    return hints[step];
}

// Finds the samples at which the follower's level enters and leaves each step, and stores them in `hints`. If
// it enters a step several times, hints for attacks use the first entry, and hints for releases the last one.
struct Marks {
    Hints& hints;
    const bool firstEntry;
    int lastStep = 0;
    double lastTime = -1;

    void add(int sample, int step, double time)
    {
        const bool enters = step != lastStep || time != lastTime;
        if (enters && !(firstEntry && hintAt(hints, step).valid)) {
            CoreDysm::CoreHtlc& entered = hintAt(hints, step);
            entered.valid = true;
            entered.index = step;
            entered.taustart = sample;
            hintAt(hints, lastStep).tauend = sample - 1;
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
        const auto follow = [&](const StepTable& times, Marks& marks, ModelPlayer::Time& time) {
            const int step = times.at(level);
            if (started)
                marks.add(i, step, times.valueOf(step));
            marks.lastStep = step;
            time.set(times.valueOf(step));
        };
        follow(attacks, attackMarks, player.attack);
        follow(releases, releaseMarks, player.release);

        x[i] = player.prcss(x[i]);
    }
}
