#include "CoreEnvu.h"

#include "BurstLevels.h"
#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreFltr.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "Levels.h"
#include "LowestPlace.h"
#include "ModelPlayer.h"
#include "Report.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

using CoreEnlc = CoreEnvu::CoreEnlc;
using Comparison = CoreEnvu::Comparison;

constexpr int shiftLimit = 10;    // matchPeaks moves signals by less than this number of samples

// Compares a recording with a simulation: the test signal, played through the model. If an operation fails,
// it returns false and writes the reason to the log.
struct Match {
    Match(const CoreSptr<CorePool>& pool, CoreEnlc& setup, int type, const Comparison& with, CoreAnsx& log)
        : pool(pool), setup(setup), type(type), with(with), log(log),
          model(pool, std::make_shared<CoreFsys>(pool))
    {
        if (with.plainattack)
            setup.release = setup.holdseries = false;
    }

    bool loadModel()
    {
        return load(with.vcadoc, CoreDysm::iCrawvca) && load(with.attackdoc, CoreDysm::iCrawtau1) &&
               load(with.releasedoc, CoreDysm::iCrawtau2);
    }

    // Reads the recording, and aligns it with the test signal.
    bool align()
    {
        int rate;
        if (!read(rate))
            return failed("NOT READ ", with.measuredwav);
        if (CoreEnvu::tstrt({recording.begin(), recording.end()}, 0) == std::ssize(recording))
            return failed("SILENT ", with.measuredwav);
        setup.rate = rate;
        CoreEnvu::ctnmn(signal, setup);

        CoreEnvu::debgf(setup, recording);
        const int pause = pauseSamples();
        CoreDysm::sync_(recording, -pause / 2);
        std::fill_n(recording.begin(), std::clamp<long>(pause, 0, recording.size()), 0.0);
        const bool tone = setup.tonetype == CoreEnvu::sine || setup.tonetype == CoreEnvu::square;
        const CoreDysm::Place place = model.find(recording, signal, setup.stepSamples() / 2,
                                                 tone ? CoreButl::tpfud(setup.rate, setup.period) : 0);
        CoreDysm::sync_(recording, place.delay);
        CoreDysm::setgn(recording, place.inverted ? -1 : 1);
        return true;
    }

    bool simulate()
    {
        simulation = played();
        if (!save(with.simulatedwav, simulation))
            return false;
        matchPeaks(simulation, recording);
        return save(with.alignedwav, recording);
    }

    bool fit()
    {
        const CoreAnsx& document = setup.release ? with.releasedoc : with.attackdoc;
        const BurstLevels device(recording, setup);
        if (!bringNear(device))
            return failed("NOTHING FITTED ", document);
        const Entries together = entries();
        const CoreArry<double> slower = played(together, noticeable);
        // `played` also replaces the model's hints. Those of this call are used below, so it must come after
        // the call for `slower`.
        simulation = played(together);

        // Replaces the recording with the simulation, adjusted to the device's levels. Unlike the recording,
        // this sound has no noise, and no delay of a fraction of a sample.
        recording = simulation;
        device.applyTo(recording, BurstLevels(filtered(simulation), setup), lead);

        model.hntms(with.releasemarks, setup.rate, CoreDysm::iCrawtau2, log);
        model.hntms(with.attackmarks, setup.rate, CoreDysm::iCrawtau1, log);
        model.hntm2(times(), recording, setup.rate, setup.pause, setup.period, log, iterationLimit,
                    with.hinttolerance, with.attacksearch, with.releasesearch);
        dropPoorHints(slower);

        simulation = signal;
        const bool anyFitted = model.umtch(times(), setup.rate, levelHeard(), with.levelref, simulation, type,
                                           setup.kscale, log, 1e-7, iterationLimit);
        if (!anyFitted)    // if no time could be fitted on its own, simulate with bringNear's times
            simulation = played(together);
        matchPeaks(recording, simulation);
        if (!save(with.fittedwav, simulation))
            return false;

        return with.keepdocs || model.upraw(document, times(), false) || failed("NOT SAVED ", document);
    }

    bool save(const CoreAnsx& path, const CoreArry<double>& samples)
    {
        return CoreWvfw::debgf(path, samples, setup.rate) || failed("NOT SAVED ", path);
    }

    CoreArry<double> recording;

private:
    static constexpr int iterationLimit = 200;
    static constexpr double noticeable = 1.25;    // factor for the times, to test if the change is audible

    using Entries = std::vector<CoreDysm::CoreStlc>;

    bool failed(const char* what, const CoreAnsx& path)
    {
        log += what + path + "\n";
        return false;
    }
    bool load(const CoreAnsx& document, CoreDysm::iCrawtypes list)
    {
        return (model.ldraw(document, list) && model.lists[list].size() > 0) || failed("NOT READ ", document);
    }
    bool read(int& rate)
    {
        try {
            return CoreWvfr::debgr(with.measuredwav, recording, rate);
        } catch (const CoreAnsx&) {    // the file ends too early, or can't be read
            return false;
        }
    }

    CoreDysm::iCrawtypes times() const { return setup.release ? CoreDysm::iCrawtau2 : CoreDysm::iCrawtau1; }
    Entries entries() const
    {
        Entries copy;
        for (int i = 0; i < model.lists[times()].size(); ++i)
            copy.push_back(*model.lists[times()][i]);
        return copy;
    }
    void take(const Entries& entries, double factor = 1)
    {
        for (int i = 0; i < std::ssize(entries); ++i) {
            CoreDysm::CoreStlc& entry = *model.lists[times()][i];
            entry = entries[i];
            entry.csv *= factor;
        }
    }
    double levelHeard() const { return with.levelref - with.leveldrop + levelCorrection; }
    CoreArry<double> played()
    {
        CoreArry<double> sound = signal;
        model.simlt(setup.rate, levelHeard(), with.levelref, sound, type, setup.kscale);
        return sound;
    }
    CoreArry<double> played(const Entries& entries, double factor = 1)
    {
        take(entries, factor);
        return played();
    }

    // Applies the same filter as to the recording, so that the levels can be compared.
    CoreArry<double> filtered(CoreArry<double> sound) const
    {
        CoreEnvu::debgf(setup, sound);
        return sound;
    }

    // Returns by how many decibels the follower's level is below the tone's peak at the end of a burst.
    double followerLoss() const
    {
        ModelPlayer player(pool, model, {.rate = setup.rate, .type = type, .timescale = setup.kscale});
        const int end = std::min<int>(setup.stepSamples() - setup.samples(setup.pause), signal.size());
        for (int i = 0; i < end; ++i) {
            const double level = player.level();
            player.attack.set(player.tables[0].valueOf(player.tables[0].at(level)));
            player.release.set(player.tables[1].valueOf(player.tables[1].at(level)));
            player.prcss(signal[i]);
        }
        const double peak = CoreDysm::getgn(signal, end - setup.samples(0.1 * setup.tonelength), end);
        return std::clamp(decibelsOf(peak) - decibelsOf(player.level()), -6.0, 6.0);
    }

    // Multiplies the attack or release times by one factor, so that the model reacts as fast as the device.
    // Then the simulation shows where in the recording each entry applies. Returns false if no factor fits.
    bool bringNear(const BurstLevels& device)
    {
        const Entries guessed = entries();
        struct Trial {
            double factor = 1, levelCorrection = 0;
            BurstLevels::Distance distance{std::numeric_limits<double>::infinity()};
        } best;
        // The model stores a level for each gain: either the follower's level, or that of the test tone. This
        // loop finds out which.
        for (const bool measured : {false, true}) {
            const auto trial = [&](double octaves) {
                take(guessed, std::exp2(octaves));
                levelCorrection = measured ? followerLoss() : 0;
                return Trial{std::exp2(octaves), levelCorrection,
                             device.distance(BurstLevels(filtered(played()), setup))};
            };
            constexpr double furthest = 4, precision = 0.02;    // octaves
            constexpr double leastDepth = 0.01, near = 0.02;    // decibels
            const auto nearest = lowestPlace([&](double octaves) { return trial(octaves).distance.decibels; },
                                             furthest, precision, leastDepth);
            if (!nearest)
                continue;
            const Trial found = trial(*nearest);
            if (found.distance.decibels < best.distance.decibels)
                best = found;
            if (best.distance.decibels < near)
                break;
        }
        if (!std::isfinite(best.distance.decibels))
            return false;

        take(guessed, best.factor);
        levelCorrection = best.levelCorrection;
        lead = best.distance.lead;
        log += formatted("ALL TIMES BY %G", best.factor) + formatted(" - READS LOWER: %G", levelCorrection) +
               formatted(" - LEAD: %G s\n", lead * setup.period / CoreButl::dCu);
        return true;
    }

    // Removes hints that don't help to fit the time of their entry. These are hints in pauses, hints that are
    // too short, and hints for which a longer time makes no audible difference.
    void dropPoorHints(const CoreArry<double>& slower)
    {
        constexpr double audible = 0.1;    // decibels
        const std::vector<CoreEnlc::Burst> bursts = setup.bursts();
        const double samplesPerUnit = DrivenFollower::samplesPerUnit(setup.rate, setup.kscale);
        const auto tells = [&](const CoreDysm::CoreHtlc& hint) {
            const int step = hint.taustart / setup.stepSamples();
            if (step >= std::ssize(bursts))
                return false;
            const auto& [begin, end] = bursts[step];
            const auto levelIn = [&](const CoreArry<double>& sound) {
                return decibelsOf(CoreDysm::getgn(sound, hint.perstart, hint.perend));
            };
            const int length = hint.perend - std::max(hint.taustart, begin);
            return hint.perend <= end &&
                   length > 0.02 * samplesPerUnit * model.lists[times()][hint.index]->csv &&
                   std::abs(levelIn(slower) - levelIn(simulation)) > audible;
        };
        CoreArrd<CoreDysm::CoreHtlc>& hints = model.hints[times()];
        for (unsigned i = 0; i < hints.size(); ++i)
            hints[i].valid = hints[i].valid && tells(hints[i]);
    }

    int pauseSamples() const { return CoreButl::toint(setup.rate * setup.pause); }

    // Scales `moved` to the peak that `to` has at the end of the last burst. Then shifts it to where it
    // differs least from `to`.
    void matchPeaks(const CoreArry<double>& to, CoreArry<double>& moved)
    {
        const long end = long{signal.size()} - pauseSamples();
        const long start = end - CoreButl::toint(setup.rate * 0.1 * setup.tonelength);
        const long last = std::min(to.size(), moved.size());
        CoreDysm::bsync(to, moved, static_cast<int>(std::clamp(start, 0L, last)),
                        static_cast<int>(std::clamp(end, 0L, last)), shiftLimit, log);
    }

    const CoreSptr<CorePool> pool;
    CoreEnlc& setup;
    const int type;
    const Comparison& with;
    CoreAnsx& log;
    CoreDysm model;
    CoreArry<double> signal, simulation;
    double levelCorrection = 0;    // decibels, added to the follower's level before its gain is looked up
    int lead = 0;                  // periods of the tone by which the device reacts earlier than its model
};

}

bool CoreEnvu::umtch(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                     const Comparison& with, CoreAnsx& log)
{
    Match match(pool, setup, detector.exptype, with, log);
    return match.loadModel() && match.align() && match.simulate() && match.fit();
}

bool CoreEnvu::umsmt(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                     const Comparison& with, CoreAnsx& log)
{
    Match match(pool, setup, detector.exptype, with, log);
    if (with.simulate)
        return match.loadModel() && match.align() && match.simulate();

    if (!match.align() || !match.save(with.alignedwav, match.recording))
        return false;
    log += "Aligned: " + with.alignedwav + "\n";
    return true;
}

void CoreEnvu::debgf(const CoreEnlc& setup, CoreArry<double>& samples)
{
    CoreFltr filter(8);
    filter.setvl(CoreButl::dCu / setup.period * 0.05, 0, setup.rate, 2);
    for (double& sample : samples)
        sample = filter.prcss(sample);
}
