#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreEnvf.h"
#include "CoreLog_.h"
#include "CoreLutl.h"
#include "CoreWavs.h"
#include "FollowerTypes.h"
#include "ModelDocument.h"
#include "Report.h"
#include "Transition.h"

#include <algorithm>
#include <cstdio>

namespace {

using Splitting = CoreEnvu::Splitting;

// Interpolates a curve with one value for each window to one value for each sample.
std::vector<double> perSample(std::span<const double> values, double window)
{
    std::vector<double> samples(static_cast<size_t>(window) * values.size());
    for (size_t i = 0; i < samples.size(); ++i) {
        const auto before = static_cast<size_t>(i / window);
        const double after = values[std::min(before + 1, values.size() - 1)];
        samples[i] = std::lerp(values[before], after, i / window - before);
    }
    return samples;
}

// Calculates the times of a model from one step of a hold series.
class HoldStep {
public:
    HoldStep(const CoreEnvu& builder, const MeasuredStep& step, const CoreEnvu::Measurement& measured,
             const CoreEnvu::CoreEnlc& enlc, const CoreEnvu::CoreDclc& dclc, CoreAnsx& text)
        : builder(builder), step(step), measured(measured), enlc(enlc), dclc(dclc), text(text)
    {
    }

    double analyse(CoreAnsx& modelName);

private:
    double meanTime(double time);
    bool splitModel(CoreAnsx& modelName);
    void split(std::span<const double> values, double microsecondsPerValue, Splitting how);
    void keep(const CoreAnsx& name, double seconds);
    void check(const CoreAnsx& model);
    void exportCurve(const CoreAnsx& suffix, std::span<const double> values) const;
    void replaySegments() const;

    CoreAnsx named(const CoreAnsx& suffix) const { return CoreButl::rnfle(step.name, suffix, false); }
    CoreAnsx inDataFolder(const CoreAnsx& name) const { return builder.archive->getdt() + name; }

    const CoreEnvu& builder;
    const MeasuredStep& step;
    const CoreEnvu::Measurement& measured;
    const CoreEnvu::CoreEnlc& enlc;
    const CoreEnvu::CoreDclc& dclc;
    CoreAnsx& text;

    const double scale = enlc.kscale ? CoreEnvf::dCksfactor : 1;
    const bool developing = ZeduDir_::aZaziraroz == 2 && !measured.dryRun;
    const Transition transition{step, measured, enlc};
    CoreArry<CoreEnvu::SPLITLOC> segments;
    // The measured times, as files in memory. `check` plays the model with them.
    const CoreSptr<CoreFsys> times = std::make_shared<CoreFsys>(builder.pool);
};

double HoldStep::analyse(CoreAnsx& modelName)
{
    std::printf("scala %i\n", enlc.period);
    const double time = transition.length() * (enlc.period / CoreButl::dCu);
    text += formatted("Time = %f - ", time) +
            formatted("Time in scale = %f\n", static_cast<double>(transition.length()) / enlc.rate);
    if (developing)
        exportCurve("_P", transition.curve());

    if (!dclc.splitmode)
        return meanTime(time);
    return splitModel(modelName) ? time : 0;
}

double HoldStep::meanTime(double time)
{
    // Types without `detect` don't use attack and release times.
    const bool followsTimes = FollowerType::of(dclc.exptype).detect;
    if (followsTimes && dclc.segments >= 3) {
        split(transition.curve(), enlc.period, {.bottomMargin = 0.01, .maximumError = 1});
        double sum = 0;
        int fitted = 0;
        for (int i = 1; i < dclc.segments - 1; ++i)    // without the first and last segment, which fit badly
            if (segments[i].ulength > 0) {
                sum += segments[i].utime / CoreButl::dCu;
                ++fitted;
            }
        if (fitted > 0)
            time = sum / fitted;
    }
    text += formatted("Mean %f\n", time);
    time *= scale;
    if (time > 0 && !measured.dryRun)
        keep(step.name, time);
    return time;
}

// Builds a model of this step, with an element for each valid segment. Returns false if no segment is valid.
bool HoldStep::splitModel(CoreAnsx& modelName)
{
    if (enlc.release) {
        split(transition.curve(), enlc.period,
              {.bottomMargin = 0.01, .maximumError = 0.001, .minimumTicks = 3});
    } else {
        const auto curve = perSample(transition.curve(), CoreButl::tpfud(enlc.rate, enlc.period));
        if (developing)
            exportCurve("_PX", curve);
        split(curve, CoreButl::dCu / enlc.rate,
              {.bottomMargin = 0.1, .maximumError = 0.001, .minimumTicks = 3});
    }
    if (developing)
        replaySegments();

    ModelDocument model(dclc.templates[CoreEnvu::CoreDclc::stepModel]);
    bool fits = false;
    for (unsigned i = 0; i < segments.size(); ++i) {
        const CoreEnvu::SPLITLOC& segment = segments[i];
        if (!segment.valid)
            continue;
        const CoreAnsx file = named(CoreAnsx("_P") + step.hold + "_S" + static_cast<int>(i));
        keep(file, segment.utime / CoreButl::dCu * scale);
        const double weight = dclc.weighttime ? segment.tstart * CoreEnvf::dCksfactor : segment.ystart;
        model.add(CoreButl::getfn(file, false), formatted("%f", weight));
        fits = true;
    }
    if (measured.dryRun || !fits)
        return fits;

    const CoreAnsx name = dclc.perhold && enlc.release ? named(CoreAnsx("_P") + step.hold) : step.name;
    modelName = CoreButl::setfx(name, CoreButl::sCextxml);
    model.save(inDataFolder(modelName), true, "BLDDP Generating: ", text);
    if (enlc.release)
        check(inDataFolder(modelName));
    return true;
}

void HoldStep::split(std::span<const double> values, double microsecondsPerValue, Splitting how)
{
    how.segments = dclc.segments;
    how.topMargin = 0.001;
    how.exptype = dclc.exptype;
    how.falling = enlc.release;
    CoreEnvu::split(builder.pool, values, enlc.rate, microsecondsPerValue, how, segments, text);
}

void HoldStep::keep(const CoreAnsx& name, double seconds)
{
    CoreRcsv(builder.archive).wval_(name, measured.collector.get(), seconds, false);
    const CoreAnsx value = CoreRcsv::crtcn(&seconds, 1);
    bool made;
    times->setit(times->crtit(made, inDataFolder(name)), value.c_str(), value.Length());
}

void HoldStep::check(const CoreAnsx& model)
{
    const CoreAnsx simulated =
        CoreButl::setfx(CoreButl::rnfle(model, CoreAnsx("_VS") + step.hold, false), CoreButl::sCextwav);
    text += "BLDDP Generating: " + simulated + "\n";
    CoreEnvu::posts(builder.pool, model, simulated, enlc, dclc, {}, text, times);
}

// Files for debugging this analysis

void HoldStep::exportCurve(const CoreAnsx& suffix, std::span<const double> values) const
{
    const CoreAnsx name = CoreButl::setfx(named(suffix + step.hold), CoreButl::sCextwav);
    CoreLutl::crtpt(inDataFolder(CoreButl::getpt(name)));
    CoreWvfw::exprt(inDataFolder(name), 1, enlc.rate, values.size(), values.data(), nullptr, dclc.datadouble);
}

void HoldStep::replaySegments() const
{
    const int count = static_cast<int>(CoreButl::tpfud(enlc.rate, enlc.period)) * transition.curve().size();
    const auto replay = [&](const char* suffix, auto how) {
        const CoreAnsx name = CoreButl::setfx(named(CoreAnsx(suffix) + step.hold), CoreButl::sCextwav);
        text += "BLDDP Generating: " + inDataFolder(name) + "\n";
        how(builder.pool, inDataFolder(name), enlc, dclc, count, segments, 0);
    };
    replay("_VT", CoreEnvu::rcnst);
    replay("_VV", CoreEnvu::rcnsv);
}

}

double CoreEnvu::blddp(const MeasuredStep& step, const Measurement& measured, const CoreEnlc& enlc,
                       const CoreDclc& dclc, CoreAnsx& modelName, CoreAnsx& text) const
{
    if (measured.match)
        measured.match->pairs[enlc.release][measured.modelIndex].model =
            archive->getdt() + CoreButl::setfx(step.name, CoreButl::sCextxml);
    return HoldStep(*this, step, measured, enlc, dclc, text).analyse(modelName);
}
