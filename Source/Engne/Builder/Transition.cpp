#include "Transition.h"

#include "CoreButl.h"
#include "CoreFltr.h"
#include "Levels.h"

#include <algorithm>

namespace {

using Table = CoreList<CoreEnvu::SORTEDLOC>;

constexpr double timedPart = 0.63;
constexpr int tableRate = 48000;    // sample rate; the gains in tables include the filter's loss at this rate
constexpr int margin = 100;         // number of windows that are left out at the end of the measured tone

CoreArry<double> filteredPeaks(std::vector<double> sound, const CoreEnvu::CoreEnlc& enlc)
{
    CoreFltr filter(8);
    filter.setvl(1250, 0, enlc.rate, 16);
    for (double& sample : sound)
        sample = filter.prcss(sample);
    return peakEnvelope(sound, CoreButl::tpfud(enlc.rate, enlc.period), sound.size());
}

// Returns by how many decibels the filter lowers the tone.
double lossAt(int rate, CoreEnvu::CoreEnlc enlc)
{
    enlc.rate = rate;
    std::vector<double> sound(enlc.samples(100 * enlc.period / CoreButl::dCu));
    CoreEnvu::ctone(sound, {.tonetype = CoreEnvu::sine, .rate = rate, .period = enlc.period}, 1);
    const CoreArry<double> peaks = filteredPeaks(sound, enlc);
    const int settled = static_cast<int>(peaks.size()) / 2;
    const int end = static_cast<int>(peaks.size()) - 2;
    double sum = 0;
    for (int i = settled; i < end; ++i)
        sum -= decibelsOf(peaks[i]);
    return settled < end ? sum / (end - settled) : 0;
}

// Copies the points of a table. Many levels can have nearly the highest gain, because the device doesn't
// change them. Of these points, only the one next to the levels that the device changes is copied.
void copyMoving(const Table& from, double keyOffset, Table& to)
{
    constexpr double still = 0.1;    // decibels
    const auto add = [&](const CoreEnvu::SORTEDLOC& point) {
        *to.bnset(CoreButl::order(point.x, keyOffset)) = point;
    };
    const CoreEnvu::SORTEDLOC* edge = nullptr;
    double last = 0;    // level of the last point that was copied
    for (int i = 0; i < from.size(); ++i) {
        const CoreEnvu::SORTEDLOC& point = *from[i];
        if (point.x <= from[from.size() - 1]->x - still) {
            add(point);
            last = point.y;
        } else if (!edge || std::abs(point.y - last) < std::abs(edge->y - last)) {
            edge = &point;
        }
    }
    if (edge)
        add(*edge);
}

// Returns the envelope of the signal that was played. `onset` receives the window in which the signal begins.
CoreArry<double> referenceOf(const MeasuredStep& step, double window, unsigned count, int& onset)
{
    CoreArry<double> levels(count);
    for (unsigned i = 0; i < count && std::trunc((i + 1) * window) <= step.response.size(); ++i)
        levels[i] = step.reference[std::min<long>((i + 1) * window, step.reference.size() - 1L)];
    onset = static_cast<int>(std::ranges::find_if(levels, [](double level) { return level > 0; }) -
                             levels.begin());
    return levels;
}

// Returns the response's level in each window. With a table, returns the level that the table has for the
// device's gain in this window.
CoreArry<double> valuesOf(const MeasuredStep& step, const Table* table, double keyOffset,
                          const CoreEnvu::CoreEnlc& enlc, int& onset)
{
    CoreArry<double> values = filteredPeaks({step.response.begin(), step.response.end()}, enlc);
    onset = CoreEnvu::tstrt({values.begin(), values.end()}, enlc.windows(enlc.pause / 2));
    // This peak may be too low, as the tone can begin late in the window.
    values[onset] = std::max(values[onset], values[onset + 1]);
    if (!table)
        return values;

    Table moving;
    copyMoving(*table, keyOffset, moving);
    int begins;
    const double window = CoreButl::tpfud(enlc.rate, enlc.period);
    const CoreArry<double> reference = referenceOf(step, window, values.size(), begins);
    const int lead = begins - onset;
    const double moreLoss = lossAt(enlc.rate, enlc) - lossAt(tableRate, enlc);
    for (int i = 0; i < std::ssize(values); ++i) {
        const double distance = decibelsOf(values[i]) - decibelsOf(reference[i + lead]) + moreLoss;
        values[i] = reference.holds(i + lead) ? CoreEnvu::decmp(moving, distance, keyOffset) : 0;
    }
    return values;
}

}

Transition::Transition(const MeasuredStep& step, const CoreEnvu::Measurement& measured,
                       const CoreEnvu::CoreEnlc& enlc)
    : falling(enlc.release)
{
    const auto* table = measured.table && measured.table->size() > 0 ? measured.table : nullptr;
    int onset;
    values = valuesOf(step, table, measured.keyOffset, enlc, onset);
    const double tones = enlc.tonelength + (enlc.release ? enlc.secondlength : 0);
    end = std::min<int>(onset + enlc.windows(tones) - margin, values.size());

    if (!falling) {
        start = onset;
        mirrorWhen(!table && values[start + 1] > values[end - 1]);
        normalise();
        timed = timeOfWay();
    } else {
        start = onset + enlc.windows(enlc.holdtimes[step.hold]) + 10;
        mirrorWhen(!table && values[start] < values[end - 1]);
        cutRebound();
        normalise();
        normalise();    // again: if the lowest level came before the end, the end isn't 0 yet
        timed = timeOfWay();
        correctTail();
    }
}

std::span<double> Transition::range() const
{
    return start < end ? std::span(values.begin() + start, values.begin() + end) : std::span<double>();
}

void Transition::mirrorWhen(bool wrongWay)
{
    if (wrongWay)
        for (double& value : range())
            value = 1 - value;
}

// Scales the values to the range 0 to 1, and makes them monotonic. If the level is constant, the curve
// becomes empty.
void Transition::normalise()
{
    const auto curve = range();
    if (curve.empty())
        return;
    const auto [lowest, highest] = std::ranges::minmax(curve);
    if (lowest == highest) {
        end = start;
        return;
    }
    double furthest = 0;
    const auto place = [&](double& value) {
        value = furthest = std::max(furthest, (value - lowest) / (highest - lowest));
    };
    if (falling)
        std::for_each(curve.rbegin(), curve.rend(), place);
    else
        std::ranges::for_each(curve, place);
}

int Transition::timeOfWay() const
{
    const auto curve = range();
    if (curve.empty())
        return 0;
    const double target = curve.front() + timedPart * (curve.back() - curve.front());
    const auto reached = [&](double value) { return falling ? value <= target : value >= target; };
    return static_cast<int>(std::ranges::find_if(curve, reached) - curve.begin());
}

// Ends the curve where the level has risen by more than 0.44 above its minimum.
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

// If the curve is still above 0.01 when `margin` windows are left, shortens it. Then stretches its levels so
// that it ends at 0, unless it is constant.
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
