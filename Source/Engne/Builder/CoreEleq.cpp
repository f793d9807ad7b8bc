/*
 * Turns a measured signal and a target into a minimum-phase filter, and can apply it to the
 * signal. Both signals are transformed at one FFT size, and their mean magnitudes are compared in
 * bands on a logarithmic frequency axis. The resulting gains, or given ones, are smoothed, limited
 * and faded, and a spline spreads them over all bins. The filter's buffer holds the target's
 * spectrum until the filter replaces it, while the measured spectrum stays intact for the
 * filtering.
 */
#include "CoreEleq.h"

#include "CoreArpl.h"
#include "CoreFrtf.h"
#include "CoreSpln.h"
#include "Levels.h"
#include "Report.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <utility>
#include <vector>

namespace {

using Fit = CoreEleq::Fit;
using POINT = CoreSpln::POINT;    // x is a position in FFT bins, y a magnitude or a gain

void transform(std::span<const double> signal, std::span<double> spectrum, const CoreFrtf& fourier,
               bool windowed)
{
    const size_t count = std::min(signal.size(), spectrum.size());
    std::ranges::fill(std::ranges::copy_n(signal.begin(), count, spectrum.begin()).out, spectrum.end(), 0.0);
    if (windowed)
        CoreButl::windw(spectrum.data(), count, 4);
    fourier.forward(spectrum.data());
}

// The values at 0 Hz and at half the sample rate are real, so they share the first pair. With 8
// values, bin 4 is read from index 1, and bin 3 from indices 6 and 7.
double magnitude(std::span<const double> spectrum, long bin)
{
    if (bin == 0)
        return std::abs(spectrum[0]);
    if (bin == std::ssize(spectrum) / 2)
        return std::abs(spectrum[1]);
    return std::hypot(spectrum[2 * bin], spectrum[2 * bin + 1]);
}

double meanOf(std::span<const double> spectrum, int begin, int end)
{
    double sum = 0;
    for (int bin = begin; bin < end; ++bin)
        sum += magnitude(spectrum, bin);
    return sum / (end - begin);
}

// The mean magnitudes of two spectra in bands from about 1 Hz to half the sample rate. Bands without a bin
// are left out. A further point is added at each end.
struct Bands {
    Bands(std::span<const double> spectrum, std::span<const double> wanted, const Fit& fit)
        : highest(fit.rate / 2), bins(static_cast<int>(spectrum.size() / 2) + 1)
    {
        const int step = fit.bandFraction == 0 ? 1 : CoreButl::toint(std::max(fit.bandFraction * bins, 1.0));
        const int count = fit.bands > 0 ? fit.bands : bins / step;
        const double width = 1.0 / count;

        // Reserves index 0 for the point at bin 0, so that a band has the same index in `measured`
        // and, after the insertion below, in `target`.
        measured.resize(1);
        for (int band = 0; band < count; ++band) {
            const int begin = binAt(band * width);
            const int end = std::min(binAt(band * width + width), bins);
            // Low bands can be narrower than a bin. Without this check, meanOf would divide by
            // zero.
            if (end <= begin)
                continue;
            const double middle = binAt((band + 0.5) / count);
            measured.push_back({middle, meanOf(spectrum, begin, end), 0,
                                CoreButl::toint((begin + end) * 0.25 * fit.rate / bins)});
            target.push_back({middle, meanOf(wanted, begin, end)});
        }
        if (target.empty())
            return;
        target.insert(target.begin(), POINT{0, target.front().y});
        target.push_back({bins - 1.0, target.back().y});
        measured.front().y = measured[1].y;
        measured.push_back({bins - 1.0, measured.back().y});
    }

    bool empty() const { return target.empty(); }

    void fadeEdges(double fraction, int reference)
    {
        const int last = static_cast<int>(target.size()) - 1;
        // The exponential moves the index from the middle of the list to its end. With 42 points,
        // a reference at the highest frequency gives 21 * 2 = 42, which is capped at 41.
        const int point =
            reference <= 0
                ? -1
                : std::min(CoreButl::toint(target.size() * 0.5 * std::exp2(reference / highest)), last);
        CoreSpln::fixbd(target, fraction, point);
    }

    std::vector<POINT> measured, target;

private:
    int binAt(double place) const    // `place` is a position on a logarithmic frequency axis, 0 to 1
    {
        // Place 0 stands for 1 Hz, and place 1 for `highest`. With 24000 Hz and 4097 bins, place
        // 0.5 is at about 155 Hz, which gives bin 26.
        return CoreButl::toint(std::pow(highest, CoreButl::flush(place)) / highest * bins);
    }

    const double highest;    // highest frequency, in Hz
    const int bins;
};

std::vector<POINT> pointsOf(const CoreList<CoreEleq::CSVFREQPRESSURE>& levels, int rate, int bins)
{
    std::vector<POINT> points;
    std::lock_guard hold(levels.lock);
    for (int i = 0; i < levels.size(); ++i) {
        const auto& level = *levels[i];
        if (i == 0)
            points.push_back({0, gainOf(level.pressure)});
        points.push_back(
            {level.freq * 2 * bins / rate, gainOf(level.pressure), 0, CoreButl::toint(level.freq)});
    }
    return points;
}

// Shaping the gains

void smooth(std::span<POINT> gains, int width)
{
    // The averages are read from a copy, because `gains` is overwritten on the way. A width of 3
    // takes in one neighbour on either side; a width of 4 takes in two below and one above.
    std::vector<double> padded(gains.size() + width);    // zeros beyond both ends
    std::ranges::transform(gains, padded.begin() + width / 2, &POINT::y);
    for (size_t i = 0; i < gains.size(); ++i) {
        gains[i].y = 0;
        for (int k = 0; k < width; ++k)
            gains[i].y += padded[i + k] / width;
    }
}

void limitSegments(std::span<POINT> gains, const Fit& fit)
{
    constexpr int crossing = 5000;    // Hz
    size_t start = 0;
    double peak = 0;
    bool crosses = false;
    POINT before;
    for (size_t i = 0; i < gains.size(); ++i) {
        const POINT now = gains[i];
        crosses |= now.freq >= crossing && before.freq < crossing;
        peak = std::max(peak, std::abs(decibelsOf(now.y)));

        const bool turns = (before.y < 1 && now.y > 1) || (before.y > 1 && now.y < 1);
        if (turns || i + 1 == gains.size()) {
            const double limit = crosses      ? fit.crossingLimit
                                 : start == 0 ? fit.firstSegmentLimit
                                              : fit.segmentLimit;
            // Scales decibels, not gains, so that the bands keep their proportions: with a peak of
            // 12 dB and a limit of 6 dB, a band at 8 dB gets 4 dB.
            if (peak > limit)
                for (POINT& point : gains.subspan(start, i - start))
                    point.y = gainOf(decibelsOf(point.y) * limit / peak);
            start = i;
            peak = 0;
            crosses = false;
        }
        before = now;
    }
}

void endAbove(std::span<POINT> gains, const Fit& fit)
{
    const auto firstAbove = [&](size_t from, int frequency) {
        while (from < gains.size() && gains[from].freq <= frequency)
            ++from;
        return from;
    };
    const size_t start = firstAbove(0, fit.rampStart);
    const size_t end = fit.rampEnd > 0 ? firstAbove(start, fit.rampEnd) : start;
    // The band at `start` keeps its whole correction, and the next ones lose equal parts of it.
    // With four bands in the ramp, the factors are 1, 0.75, 0.5 and 0.25. If `rampEnd` isn't above
    // `rampStart`, the loop doesn't run.
    for (size_t i = start; i < end; ++i)
        gains[i].y = gainOf(decibelsOf(gains[i].y) * (end - i) / (end - start));
    for (POINT& point : gains.subspan(end))
        point.y = 1;
}

void shape(std::span<POINT> gains, const Fit& fit)
{
    // Smoothing comes first, because it would otherwise blur the gains of 1 that later steps set.
    // These steps rely on frequencies that ascend with the index.
    if (fit.smoothing > 0)
        smooth(gains, fit.smoothing);
    for (size_t i = 0; i < gains.size() && gains[i].freq < fit.lowLimit; ++i)
        gains[i].y = 1;
    if (fit.segmentLimit != 0)
        limitSegments(gains, fit);
    if (fit.rampStart > 0)
        endAbove(gains, fit);
}

void print(std::span<const POINT> gains)
{
    CoreAnsx listing;
    for (int i = 0; const POINT& point : gains)
        listing += CoreAnsx("A(") + i++ + ") FREQ(" + point.freq + formatted(") - X(%f)", point.x) +
                   formatted(" Y(%f", point.y) + formatted("[%f])", decibelsOf(point.y)) +
                   formatted(" Z(%f)\n", point.z);
    std::fputs(listing.c_str(), stdout);
}

// Making the filter from the gains

std::vector<POINT> gainOfEachBin(std::span<const POINT> gains, int order, long curvePoints, int bins)
{
    // The curve never has more points than there are bins: 43 gains with a density of 1 ask for
    // 256 * 43 = 11008 points, but 4097 bins reduce this to 4097.
    std::vector<POINT> curve(std::clamp(curvePoints, 1L, long{bins}));
    CoreSpln(order).splne(gains, curve);
    std::vector<POINT> grid(bins);
    CoreSpln::map__(curve, grid);
    return grid;
}

// Calculates the spectrum of the minimum-phase filter with these gains. Its phases are the negative Hilbert
// transform of the gains' logarithms.
void fillFilter(std::span<const POINT> gains, std::span<double> filter, const CoreFrtf& fourier)
{
    const long size = std::ssize(filter), half = size / 2;
    const double lowest = gainOf(CoreButl::dCdbmin);
    // Mirrors the logarithms around the middle, as in the full spectrum of a real signal; the
    // remainder maps bin 0 to itself. The lower bound avoids the logarithm of 0. It only affects
    // the phases, because the magnitudes below come from `gains` directly.
    for (long bin = 0; bin <= half; ++bin)
        filter[bin] = filter[(size - bin) % size] = std::log(std::max(gains[bin].y, lowest));
    fourier.forward(filter.data());
    filter[0] = filter[1] = 0;
    // Turns each pair (a, b) into (-b, a), a multiplication by the imaginary unit, so that the
    // inverse transform gives phases, not logarithms.
    for (long i = 2; i < size; i += 2)
        filter[i] = -std::exchange(filter[i + 1], filter[i]);
    fourier.inverse(filter.data());

    for (long bin = half - 1; bin > 0; --bin) {    // downwards: reads each phase before overwriting it
        const double phase = filter[bin];
        filter[2 * bin] = gains[bin].y * std::cos(phase);
        filter[2 * bin + 1] = gains[bin].y * std::sin(phase);
    }
    filter[0] = gains[0].y;
    filter[1] = gains[half].y;
}

}

int CoreEleq::eqgts(int a, int b)
{
    return static_cast<int>(CoreButl::getp2(std::max(a, b)));
}

bool CoreEleq::eqcal(std::span<double> spectrum, std::span<double> filter, std::span<const double> measured,
                     std::span<const double> target, const Fit& fit)
{
    CoreFrtf fourier;
    fourier.init_(std::ssize(spectrum));
    transform(measured, spectrum, fourier, fit.windowed);
    transform(target, filter, fourier, false);

    Bands bands(spectrum, filter, fit);
    if (bands.empty())
        return false;
    if (fit.edgeFraction > 0)
        bands.fadeEdges(fit.edgeFraction, fit.edgeReference);

    std::vector<POINT> gains = std::move(bands.measured);
    // Both lists have the same length and order, so an index means the same band in each. A silent
    // band ends the calculation even if `fit.levels` would replace the gains.
    for (size_t i = 0; i < gains.size(); ++i) {
        const double there = gains[i].y;
        if (CoreButl::isnul(there) || !std::isfinite(there))
            return false;
        gains[i].y = CoreButl::divmg(there, bands.target[i].y, fit.amount);
    }

    const int bins = static_cast<int>(spectrum.size() / 2) + 1;
    // Counted before `fit.levels` can replace the gains, so the length of that list doesn't change
    // the spline's resolution.
    const long curvePoints = 256L * fit.density * std::ssize(gains);
    if (fit.levels && fit.levels->size() > 0)
        gains = pointsOf(*fit.levels, fit.rate, bins);
    gains.pop_back();    // removes the last point: the one that `Bands` added, or the last of `fit.levels`
    shape(gains, fit);
    if (fit.listed)
        print(gains);
    fillFilter(gainOfEachBin(gains, fit.degree + 1, curvePoints, bins), filter, fourier);
    return true;
}

void CoreEleq::eqcaf(const CoreSptr<CorePool>& pool, std::span<double> signal, std::span<const double> target,
                     const Fit& fit)
{
    const int size = eqgts(static_cast<int>(signal.size()), static_cast<int>(target.size()));
    CoreArpl<double> spectrum, filter;
    for (CoreArpl<double>* values : {&spectrum, &filter})
        values->init_(pool, CorePool::doubles, size, "ELEQ");
    // If this fails, `signal` keeps its samples, because eqcal only reads them.
    if (size == 0 ||
        !eqcal({spectrum.begin(), spectrum.end()}, {filter.begin(), filter.end()}, signal, target, fit))
        return;

    ampfi(filter.data(), spectrum.data(), size);
    CoreFrtf fourier;
    fourier.init_(size);
    fourier.inverse(spectrum.data());
    std::copy_n(spectrum.begin(), signal.size(), signal.begin());
}
