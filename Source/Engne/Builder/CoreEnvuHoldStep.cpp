#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreEnvf.h"
#include "CoreFltr.h"
#include "CoreLog_.h"
#include "CoreWavs.h"
#include "FollowerTypes.h"
#include "Levels.h"
#include "MeasuredSteps.h"
#include "ModelDocument.h"

#include <algorithm>
#include <cstdio>

namespace {

using Splitting = CoreEnvu::Splitting;

constexpr double timedPart = 0.63;    // of the way that the level takes
constexpr int margin = 100;           // windows before a tone's end that don't count

// How a step's level moves to its final one: values for each window, of which those from start to end count.
struct Transition {
    bool falling = false;
    CoreArry<double> values{};
    int start = 0, end = 0;
    int timed = 0;    // windows that the timed part takes

    std::span<double> range() const
    {
        return start < end ? std::span(values.begin() + start, values.begin() + end) : std::span<double>();
    }
    void clamp()
    {
        end = std::clamp<int>(end, 0, values.size());
        start = std::min(start, end);
    }
    void mirrorWhen(bool wrongWay)
    {
        if (wrongWay)
            for (double& value : range())
                value = 1 - value;
    }
    void normalise();
    int length() const;
    void cutRebound();
    void correctTail();
};

// Brings the values between 0 and 1 and lets them move only one way. A constant curve has no transition.
void Transition::normalise()
{
    const auto values = range();
    if (values.empty())
        return;
    const auto [lowest, highest] = std::ranges::minmax(values);
    if (lowest == highest) {
        end = start;
        return;
    }
    const double low = std::min(lowest, 1.0);
    const double high = std::max(highest, 0.0);
    double furthest = 0;
    const auto place = [&](double& value) {
        value = furthest = std::max(furthest, (value - low) / (high - low));
    };
    if (falling)
        std::for_each(values.rbegin(), values.rend(), place);
    else
        std::ranges::for_each(values, place);
}

// How many windows the timed part takes.
int Transition::length() const
{
    const auto values = range();
    if (values.empty())
        return 0;
    const double target = values.front() + timedPart * (values.back() - values.front());
    const auto reached = [&](double value) { return falling ? value <= target : value >= target; };
    return static_cast<int>(std::ranges::find_if(values, reached) - values.begin());
}

// Ends where the level rises again by more than 5 dB of full scale.
void Transition::cutRebound()
{
    const double rebound = 1 - gainOf(-5);
    double lowest = 1;
    for (int i = start; i < end; ++i) {
        if (values[i] - lowest > rebound)
            end = i;
        lowest = std::min(lowest, values[i]);
    }
}

// A level that hasn't come to rest before the margin is taken as if it had.
void Transition::correctTail()
{
    int place = end - margin;
    if (place <= 0 || values[place] <= 0.01)
        return;
    for (int pass = 1; values[place] != 1; ++pass) {
        const double rest = values[place];
        for (int i = start; i <= place; ++i)
            values[i] = 1 - (1 - values[i]) / (1 - rest);
        const int next = place - (margin - 1);
        if (next <= 0 || values[next] <= 0.01 || pass == 5)
            break;
        place = next;
    }
    end = place + 1;
}

// The level of the response, or what its distance from the reference stands for in the table.
CoreArry<double> valuesOf(const MeasuredStep& step, const CoreEnvu::Measurement& measured,
                          const CoreEnvu::CoreEnlc& enlc, int& onset)
{
    CoreFltr filter(8);
    filter.setvl(1250, 0, enlc.rate, 16);
    std::vector<double> sound(step.response.begin(), step.response.end());
    for (double& sample : sound)
        sample = filter.prcss(sample);

    const double window = CoreButl::tpfud(enlc.rate, enlc.period);
    CoreArry<double> levels = peakEnvelope(sound, window, sound.size());
    CoreArry<double> reference(levels.size());
    const int count = static_cast<int>(levels.size());
    for (int i = 0; i < count && std::trunc((i + 1) * window) <= sound.size(); ++i)
        reference[i] = step.reference[std::min<long>((i + 1) * window, step.reference.size() - 1L)];

    // The window before the reference's tone meets the response's first one.
    onset = CoreEnvu::tstrt({levels.begin(), levels.end()}, enlc.windows(enlc.pause / 2));
    const auto begins = std::ranges::find_if(reference, [](double level) { return level > 0; });
    const int lead = static_cast<int>(begins - reference.begin()) - 1 - onset;

    const bool looksUp = measured.table && measured.table->size() > 0;
    for (int i = 0; i < count; ++i)
        if (!looksUp)
            levels[i] = i + lead <= count ? levels[i] : 0;
        else if (!reference.holds(i + lead))
            levels[i] = 0;
        else
            levels[i] = CoreEnvu::decmp(
                *measured.table, decibelsOf(levels[i]) - decibelsOf(reference[i + lead]), measured.keyOffset);
    return levels;
}

Transition transitionIn(const MeasuredStep& step, const CoreEnvu::Measurement& measured,
                        const CoreEnvu::CoreEnlc& enlc)
{
    int onset;
    Transition found{.falling = enlc.release, .values = valuesOf(step, measured, enlc, onset)};
    const auto& values = found.values;
    const bool looksUp = measured.table && measured.table->size() > 0;
    const double length = enlc.tonelength + (enlc.release ? enlc.secondlength : 0);
    found.end = std::min<int>(onset + enlc.windows(length) - margin, values.size());

    if (!enlc.release) {
        found.start = onset;
        found.mirrorWhen(!looksUp && values[onset + 1] > values[found.end - 1]);
        found.normalise();
        found.timed = found.length();
    } else {
        found.start = onset + enlc.windows(enlc.holdtimes[step.hold]) + 10;
        found.mirrorWhen(!looksUp && values[found.start] < values[found.end - 1]);
        found.cutRebound();
        found.normalise();
        found.normalise();    // again, as the cut ends and the last value needn't be the lowest
        found.timed = found.length();
        found.correctTail();
    }
    found.clamp();
    return found;
}

// The same curve with a value for each sample.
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

// One step of a hold series on its way into the model.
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
    Transition found;
    CoreArry<CoreEnvu::SPLITLOC> segments;
    const CoreSptr<CoreFsys> times = std::make_shared<CoreFsys>(builder.pool);    // as the model names them
};

double HoldStep::analyse(CoreAnsx& modelName)
{
    std::printf("scala %i\n", enlc.period);
    found = transitionIn(step, measured, enlc);
    const double time = found.timed * (enlc.period / CoreButl::dCu);
    text += formatted("Time = %f - ", time) +
            formatted("Time in scale = %f\n", static_cast<double>(found.timed) / enlc.rate);
    if (developing)
        exportCurve("_P", found.range());

    if (!dclc.splitmode)
        return meanTime(time);
    return splitModel(modelName) ? time : 0;
}

double HoldStep::meanTime(double time)
{
    if (dclc.exptype != FollowerType::off && dclc.segments >= 3) {
        split(found.range(), enlc.period, {.bottomMargin = 0.01, .maximumError = 1});
        time = 0;
        for (int i = 1; i < dclc.segments - 1; ++i)    // the ends fit badly
            time += segments[i].utime / CoreButl::dCu / (dclc.segments - 2);
    }
    text += formatted("Mean %f\n", time);
    time *= scale;
    if (time > 0 && !measured.dryRun)
        keep(step.name, time);
    return time;
}

// Writes a model of its own, with an element for each segment. False when none fits.
bool HoldStep::splitModel(CoreAnsx& modelName)
{
    if (enlc.release) {
        split(found.range(), enlc.period, {.bottomMargin = 0.01, .maximumError = 0.001, .minimumTicks = 3});
    } else {
        const auto curve = perSample(found.range(), CoreButl::tpfud(enlc.rate, enlc.period));
        if (developing)
            exportCurve("_PX", curve);
        split(curve, CoreButl::dCu / enlc.rate,
              {.bottomMargin = 0.1, .maximumError = 0.001, .minimumTicks = 3});
    }
    if (developing)
        replaySegments();

    ModelDocument model(dclc.templates[4]);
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
    if (measured.dryRun)
        return fits;

    const CoreAnsx name = dclc.perhold && enlc.release ? named(CoreAnsx("_P") + step.hold) : step.name;
    modelName = CoreButl::setfx(name, CoreButl::sCextxml);
    model.save(inDataFolder(modelName), true, "BLDDP Generating: ", text);
    if (enlc.release)
        check(inDataFolder(modelName));
    return fits;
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

// For those who develop the analysis

void HoldStep::exportCurve(const CoreAnsx& suffix, std::span<const double> values) const
{
    const CoreAnsx name = CoreButl::setfx(named(suffix + step.hold), CoreButl::sCextwav);
    CoreWvfw::exprt(inDataFolder(name), 1, enlc.rate, values.size(), values.data(), nullptr, dclc.datadouble);
}

void HoldStep::replaySegments() const
{
    const int count = static_cast<int>(CoreButl::tpfud(enlc.rate, enlc.period)) * found.range().size();
    const auto replay = [&](const char* suffix, auto how) {
        const CoreAnsx name = CoreButl::setfx(named(CoreAnsx(suffix) + step.hold), CoreButl::sCextwav);
        text += "BLDDP Generating: " + inDataFolder(name) + "\n";
        how(builder.pool, inDataFolder(name), enlc, dclc, count, segments, 0);
    };
    replay("_VT", CoreEnvu::rcnst);
    replay("_VV", CoreEnvu::rcnsv);
}

}

int CoreEnvu::CoreEnlc::windows(double seconds) const
{
    return CoreButl::toint(seconds * CoreButl::dCu / period);
}

double CoreEnvu::blddp(const MeasuredStep& step, const Measurement& measured, const CoreEnlc& enlc,
                       const CoreDclc& dclc, CoreAnsx& modelName, CoreAnsx& text) const
{
    if (measured.match)
        measured.match->pairs[enlc.release][measured.modelIndex].model =
            archive->getdt() + CoreButl::setfx(step.name, CoreButl::sCextxml);
    return HoldStep(*this, step, measured, enlc, dclc, text).analyse(modelName);
}

double CoreEnvu::decmp(const CoreList<SORTEDLOC>& table, double x, double keyOffset)
{
    const int after = table.bnsrc(CoreButl::order(x, keyOffset));
    std::lock_guard hold(table.lock);
    const SORTEDLOC& upper = *table[std::clamp(after, 0, table.size() - 1)];
    if (after < 1 || after >= table.size())
        return upper.y;
    const SORTEDLOC& lower = *table[after - 1];
    return lower.y + (x - lower.x) * (lower.y - upper.y) / (lower.x - upper.x);
}
