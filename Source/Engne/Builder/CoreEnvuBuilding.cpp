#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreEnvf.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "Levels.h"
#include "MeasuredSteps.h"
#include "ModelDocument.h"
#include "Report.h"

#include <algorithm>

namespace {

constexpr double unmeasurable = 0.001;    // seconds; used in place of times that can't be measured

// The recorded level of one step of the test signal, in decibels for each period of the tone.
struct LevelCurve {
    double operator()(int window) const { return decibelsOf(peaks[window]); }

    const CoreArry<double>& peaks;
};

// Returns the period in which the level reaches its final value. The level should fall during an attack, and
// rise during a release.
int arrival(const LevelCurve& level, int start, int end, bool release)
{
    const double direction = release ? -1 : 1;
    int stays = end;    // last period in which the level is over 1.5 dB from its final value
    while (stays > start && direction * (level(stays) - level(end)) <= 1.5)
        --stays;

    double rest = 0;
    for (int i = stays; i < end; ++i)
        rest += level(i) / (end - stays);
    double highest = rest;
    for (int i = start; i < end; ++i)
        highest = std::max(highest, level(i));

    const double threshold = release ? rest : rest + 0.01 * (highest - rest);
    while (stays < end && direction * (level(stays) - threshold) >= 0)
        ++stays;
    return stays;
}

// Returns how many periods the level takes from 10 % to 90 % of its change.
int travel(const LevelCurve& level, int start, int end)
{
    const double way = level(end) - level(start);
    const double direction = way > 0 ? 1 : -1;
    const auto passed = [&](int from, double part) {
        while (from < end && direction * (level(from) - level(start)) <= part * std::abs(way))
            ++from;
        return from;
    };
    const int begun = passed(start, 0.1);
    return passed(begun, 0.9) - begun;
}

// Returns the transition as a wave file. The first sample is the measured time. The other samples are the
// levels, scaled so that the highest is 0 and the lowest is 1.
CoreAnsx imageOf(double time, const CoreArry<double>& peaks, int start, int length, int rate, bool doubles)
{
    CoreArry<double> curve(length + 1);
    curve[0] = time;
    double lowest = 1, highest = 0;
    for (int i = 0; i < length; ++i) {
        lowest = std::min(lowest, peaks[start + i]);
        highest = std::max(highest, peaks[start + i]);
    }
    for (int i = 0; i < length; ++i)
        curve[i + 1] = highest == lowest ? 1 : 1 - (peaks[start + i] - lowest) / (highest - lowest);

    CoreWavs image(1, rate, curve.size(), doubles, false);
    image.setdt(curve.size(), curve.data(), nullptr);
    std::string bytes(image.getmd(), '\0');
    image.wrtmm(bytes.data());
    return bytes;
}

}

void CoreEnvu::bldmn(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc,
                     CoreAnsx& text) const
{
    text += "\nBLDMN Path: " + archive->getdt() + "\nBLDMN Filename: " + measured.modelFile + "\n";
    CoreEnlc tone = enlc;
    if (CoreWvfr recording(archive); recording.open_(measured.measurement, false))
        tone.rate = recording.getrr();    // the recording may have another rate than the test signal
    if (tone.holdseries)
        blddp(measured, tone, dclc, text);
    else
        build(measured, tone, dclc, text);
}

void CoreEnvu::build(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc,
                     CoreAnsx& text) const
{
    const CoreAnsx values = CoreButl::setfx(measured.measurement, CoreButl::sCextcsv);
    const CoreAnsx modelFolder = CoreButl::getfn(measured.modelFile, true) + "\\";

    MeasuredSteps steps(archive, measured.measurement, enlc);
    if (!steps.opened())
        throw "NOT READ " + measured.measurement;
    ModelDocument model;
    bool heard = false;
    for (int i = 0; i < steps.size() && steps.next(); ++i) {
        heard = heard || tstrt(steps.samples(), 0) < std::ssize(steps.samples());
        const double level = enlc.levelOf(i);
        const CoreAnsx label = formatted(sCwriteformat, level);
        const CoreAnsx file = CoreButl::rnfle(values, " " + label, false);

        const double time = build(steps.samples(), modelFolder + file, measured, enlc, dclc);
        if (time <= 0)
            continue;
        text += "Value " + label + formatted(" = %.6f s\n", time);
        model.add(file, presentNumber(level + CoreButl::dCsinermsadjustment));
    }
    if (!heard || model.empty())
        throw "NOTHING MEASURED " + measured.measurement;
    if (steps.size() < 2)
        throw "ONLY ONE LEVEL " + measured.measurement;
    model.complete(measured.modelTemplate);
    model.save(archive->getdt() + modelFolder + CoreButl::setfx(measured.measurement, CoreButl::sCextxml),
               false, "BUILD Generating: ", text);
}

double CoreEnvu::build(std::span<const double> step, const CoreAnsx& name, const Measurement& measured,
                       const CoreEnlc& enlc, const CoreDclc& dclc) const
{
    const double window = CoreButl::tpfud(enlc.rate, enlc.period);
    const auto sound = step.subspan(std::min<size_t>(enlc.samples(enlc.pause), step.size()));
    const CoreArry<double> peaks = peakEnvelope(sound, window, sound.size() - std::trunc(2 * window));

    int start = tstrt({peaks.begin(), peaks.end()}, 0) + 1;
    int end = enlc.windows(enlc.tonelength) - 10;
    if (enlc.release) {
        start += CoreButl::toint(std::ceil(enlc.samples(enlc.tonelength) / window));
        end = enlc.windows(enlc.tonelength + enlc.secondlength) - 10;
    }
    if (!peaks.holds(end))
        return 0;

    const LevelCurve level{peaks};
    const int arrived = arrival(level, start, end, enlc.release);
    const int length = arrived < end ? travel(level, start, arrived) : enlc.windows(unmeasurable);
    double time = arrived < end && length > 0 ? length * (enlc.period / CoreButl::dCu) : unmeasurable;
    if (enlc.kscale)
        time *= CoreEnvf::dCksfactor;

    if (measured.collector && !measured.dryRun) {
        CoreRcsv(archive).wval_(name, measured.collector.get(), time, false);
        const CoreAnsx image = imageOf(time, peaks, start, length, enlc.rate, dclc.datadouble);
        measured.collector->addit(CoreButl::setfx(name, CoreButl::sCextv2k), image.Length(), image.c_str());
    }
    return time;
}
