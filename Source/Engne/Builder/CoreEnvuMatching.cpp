#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreFltr.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"

#include <algorithm>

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
        simulation = signal;
        model.simlt(setup.rate, with.levelref - with.leveldrop, with.levelref, simulation, type,
                    setup.kscale);
        if (!save(with.simulatedwav, simulation))
            return false;
        matchPeaks(simulation, recording);
        return save(with.alignedwav, recording);
    }

    bool fit()
    {
        restoreLows();
        model.hntms(with.releasemarks, setup.rate, CoreDysm::iCrawtau2, log);
        model.hntms(with.attackmarks, setup.rate, CoreDysm::iCrawtau1, log);
        const auto times = setup.release ? CoreDysm::iCrawtau2 : CoreDysm::iCrawtau1;
        model.hntm2(times, recording, setup.rate, setup.pause, setup.period, log, iterationLimit,
                    with.hinttolerance, with.attacksearch, with.releasesearch);

        simulation = signal;
        const bool fitted = model.umtch(times, setup.rate, with.levelref - with.leveldrop, with.levelref,
                                        simulation, type, setup.kscale, log, 1e-7, iterationLimit);
        matchPeaks(recording, simulation);
        if (!save(with.fittedwav, simulation))
            return false;

        const CoreAnsx& document = setup.release ? with.releasedoc : with.attackdoc;
        if (!fitted)
            return failed("NOTHING FITTED ", document);
        return with.keepdocs || model.upraw(document, times, false) || failed("NOT SAVED ", document);
    }

    bool save(const CoreAnsx& path, const CoreArry<double>& samples)
    {
        return CoreWvfw::debgf(path, samples, setup.rate) || failed("NOT SAVED ", path);
    }

    CoreArry<double> recording;

private:
    static constexpr int iterationLimit = 200;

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
