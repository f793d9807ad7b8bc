#include "CoreEnvu.h"

#include "BurstLevels.h"
#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreFltr.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "LowestPlace.h"
#include "Report.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using CoreEnlc = CoreEnvu::CoreEnlc;
using Comparison = CoreEnvu::Comparison;

constexpr int furthestPeak = 10;    // samples by which the last alignment may move

// A recording beside what the model makes of the test signal. Every step tells whether it succeeded, and the
// log why not.
struct Match {
    Match(const CoreSptr<CorePool>& pool, CoreEnlc& setup, int type, const Comparison& with, CoreAnsx& log)
        : setup(setup), type(type), with(with), log(log), model(pool, std::make_shared<CoreFsys>(pool))
    {
        if (with.plainattack)
            setup.release = setup.holdseries = false;
    }

    bool loadModel()
    {
        return load(with.vcadoc, CoreDysm::iCrawvca) && load(with.attackdoc, CoreDysm::iCrawtau1) &&
               load(with.releasedoc, CoreDysm::iCrawtau2);
    }

    // Reads the recording and puts it in line with the test signal.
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
        CoreDysm::sync_(recording, model.delay(recording, signal, setup.stepSamples() / 2));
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
        const bool near = bringNear();
        const Steps together = steps();
        simulation = played();
        matchBursts();
        restoreLows();
        model.hntms(with.releasemarks, setup.rate, CoreDysm::iCrawtau2, log);
        model.hntms(with.attackmarks, setup.rate, CoreDysm::iCrawtau1, log);
        model.hntm2(times(), recording, setup.rate, setup.pause, setup.period, log, iterationLimit,
                    with.hinttolerance, with.attacksearch, with.releasesearch);
        dropPoorHints();

        simulation = signal;
        const bool eachFitted =
            model.umtch(times(), setup.rate, with.levelref - with.leveldrop, with.levelref, simulation, type,
                        setup.kscale, log, 1e-7, iterationLimit);
        if (!eachFitted) {    // no step shows by itself, as when one covers the whole way
            take(together);
            simulation = played();
        }
        matchPeaks(recording, simulation);
        if (!save(with.fittedwav, simulation))
            return false;

        const CoreAnsx& document = setup.release ? with.releasedoc : with.attackdoc;
        if (!eachFitted && !near)
            return failed("NOTHING FITTED ", document);
        return with.keepdocs || model.upraw(document, times(), false) || failed("NOT SAVED ", document);
    }

    bool save(const CoreAnsx& path, const CoreArry<double>& samples)
    {
        return CoreWvfw::debgf(path, samples, setup.rate) || failed("NOT SAVED ", path);
    }

    CoreArry<double> recording;

private:
    static constexpr int iterationLimit = 200;

    using Steps = std::vector<CoreDysm::CoreStlc>;

    bool failed(const char* what, const CoreAnsx& path)
    {
        log += what + path + "\n";
        return false;
    }
    bool load(const CoreAnsx& document, CoreDysm::iCrawtypes list)
    {
        return (model.ldraw(document, list) && model.steps[list].size() > 0) || failed("NOT READ ", document);
    }
    bool read(int& rate)
    {
        try {
            return CoreWvfr::debgr(with.measuredwav, recording, rate);
        } catch (const CoreAnsx&) {    // it ends too early
            return false;
        }
    }

    CoreDysm::iCrawtypes times() const { return setup.release ? CoreDysm::iCrawtau2 : CoreDysm::iCrawtau1; }
    Steps steps() const
    {
        Steps copy;
        for (int i = 0; i < model.steps[times()].size(); ++i)
            copy.push_back(*model.steps[times()][i]);
        return copy;
    }
    void take(const Steps& steps, double factor = 1)
    {
        for (int i = 0; i < std::ssize(steps); ++i) {
            CoreDysm::CoreStlc& step = *model.steps[times()][i];
            step = steps[i];
            step.csv *= factor;
        }
    }
    CoreArry<double> played()
    {
        CoreArry<double> sound = signal;
        model.simlt(setup.rate, with.levelref - with.leveldrop, with.levelref, sound, type, setup.kscale);
        return sound;
    }

    // Moves all times together until the model takes as long as the device. Hints lie where the model has its
    // steps: with half or double the times, the device would be elsewhere by then, or have long ended.
    bool bringNear()
    {
        const Steps guessed = steps();
        const BurstLevels device(recording, setup);
        const auto distanceAt = [&](double octaves) {
            take(guessed, std::exp2(octaves));
            CoreArry<double> simulated = played();
            CoreEnvu::debgf(setup, simulated);
            return device.distance(BurstLevels(simulated, setup));
        };
        const auto octaves =
            lowestPlace([&](double octaves) { return distanceAt(octaves).decibels; }, 4, 0.02, 0.01);
        if (octaves)
            lead = CoreButl::toint(distanceAt(*octaves).lead * CoreButl::tpfud(setup.rate, setup.period));
        const double factor = octaves ? std::exp2(*octaves) : 1;
        take(guessed, factor);
        log += formatted("ALL TIMES BY %G", factor) +
               formatted(" - LEAD: %G s\n", static_cast<double>(lead) / setup.rate);
        CoreDysm::sync_(recording, -lead);
        return octaves.has_value();
    }
    // Each burst of the recording ends as loud as the model's.
    void matchBursts()
    {
        const int measured = setup.samples(0.1 * setup.tonelength);
        int begin = 0;
        for (const auto& [_, end] : setup.bursts()) {
            const double peak = CoreDysm::getgn(recording, end - measured, end);
            const double gain = peak > 0 ? CoreDysm::getgn(simulation, end - measured, end) / peak : 1;
            for (; begin < std::min<long>(end, recording.size()); ++begin)
                recording[begin] *= gain;
        }
    }
    // In a pause there is only noise, and a step that is left at once doesn't tell its time.
    void dropPoorHints()
    {
        const std::vector<CoreEnlc::Burst> bursts = setup.bursts();
        const double samplesPerUnit = setup.rate * (setup.kscale ? 1000.0 : 1.0);
        const auto tells = [&](const CoreDysm::CoreHtlc& hint) {
            const int step = hint.taustart / setup.stepSamples();
            if (step >= std::ssize(bursts))
                return false;
            const auto& [begin, end] = bursts[step];
            const int length = hint.perend - std::max(hint.taustart, begin);
            return hint.perstart >= begin + lead && hint.perend <= end &&
                   length > 0.02 * samplesPerUnit * model.steps[times()][hint.index]->csv;
        };
        CoreArrd<CoreDysm::CoreHtlc>& hints = model.hints[times()];
        for (unsigned i = 0; i < hints.size(); ++i)
            hints[i].valid = hints[i].valid && tells(hints[i]);
    }

    // A tone that begins has frequencies below its own, too. Without them its first periods are bent, and a
    // quick attack is over by then. The simulation knows them.
    void restoreLows()
    {
        CoreArry<double> filtered = simulation;
        CoreEnvu::debgf(setup, filtered);
        matchPeaks(filtered, recording);
        for (unsigned i = 0; i < std::min(recording.size(), simulation.size()); ++i)
            recording[i] += simulation[i] - filtered[i];
    }
    int pauseSamples() const { return CoreButl::toint(setup.rate * setup.pause); }

    // Compares the end of the last burst.
    void matchPeaks(const CoreArry<double>& to, CoreArry<double>& moved)
    {
        const long end = long{signal.size()} - pauseSamples();
        const long start = end - CoreButl::toint(setup.rate * 0.1 * setup.tonelength);
        const long last = std::min(to.size(), moved.size());
        CoreDysm::bsync(to, moved, static_cast<int>(std::clamp(start, 0L, last)),
                        static_cast<int>(std::clamp(end, 0L, last)), furthestPeak, log);
    }

    CoreEnlc& setup;
    const int type;
    const Comparison& with;
    CoreAnsx& log;
    CoreDysm model;
    CoreArry<double> signal, simulation;
    int lead = 0;    // samples by which the device is ahead of a model: it hears the sound early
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
