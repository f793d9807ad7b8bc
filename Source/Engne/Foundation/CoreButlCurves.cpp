/*
 * Works on plain rows of doubles that the caller owns: clears and copies them, measures their
 * peaks, reads envelopes and shapes fades, windows and band edges. windowAt and fadeAt compute one
 * point at a time; windw multiplies a row by such points, while fdecc overwrites a row with them.
 * A window fade is the first half of a window of nearly twice the length, so both paths share the
 * same cosine sums. The copying variants build on each other, and each copies before it clears,
 * which lets source and target overlap.
 */
#include "CoreButl.h"
#include "Levels.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

namespace {

// Returns point k of a window of `length` points: a sum of cosines with alternating signs.
double windowAt(short type, long k, long length)
{
    // The terms are the weights of cos(0), cos(angle), cos(2 * angle) and so on; the loop below
    // gives the odd ones a minus sign. Hann over 5 points yields 0, 0.5, 1, 0.5, 0.
    static constexpr double hann[] = {0.5, 0.5};
    static constexpr double hamming[] = {0.53836, 0.46164};
    static constexpr double flat[] = {0.2151527506679809,   0.3731348357785249,    0.242424335844666,
                                      0.1166907592689211,   0.04077422105878731,   0.01000904500852923,
                                      0.001639806917362033, 0.0001651660820997142, 8.88466316854148e-6,
                                      1.938617116029048e-7, 8.48248559933047e-10};
    std::span<const double> terms = hann;
    if (type == 1)
        terms = hamming;
    else if (type == 4)
        terms = flat;

    // A single point has no span, and length - 1 would divide by 0.
    if (length < 2)
        return 1;
    const double angle = 2 * CoreButl::dCpi * k / (length - 1);
    double sum = 0;
    for (size_t term = 0; term < terms.size(); ++term)
        sum += (term % 2 ? -1 : 1) * terms[term] * std::cos(term * angle);
    return sum;
}

// Returns point k of a fade of n points, counted from the silent end.
double fadeAt(short shape, long k, long n)
{
    // The caller must pass n of at least 2, because the ramp divides by n - 1. Shape 31 maps to
    // window type 0, 32 to type 1 and 35 to type 4.
    constexpr short firstDecibelShape = 20;
    constexpr short firstWindowShape = 31;
    constexpr double silentDecibels = -100;

    const double ramp = static_cast<double>(k) / (n - 1);
    // With 2n - 1 points the peak of the window falls exactly on k = n - 1. For n = 3 and Hann the
    // window has 5 points, and the fade takes 0, 0.5, 1.
    if (shape >= firstWindowShape)
        return windowAt(shape - firstWindowShape, k, 2 * n - 1);
    // Shapes 20 and 21 both start at -100 dB, a gain of 0.00001; each further shape adds another
    // -100 dB, so 22 starts at -200 dB. These fades don't begin at exactly 0.
    if (shape >= firstDecibelShape)
        return std::pow(10, silentDecibels * (1 - ramp) / 20 * std::max(1, shape - firstDecibelShape));
    return shape < 2 ? ramp : std::pow(ramp, shape);
}

// Averages the levels rather than the magnitudes, so one high peak counts for less. The count must
// be above 0.
double meanDecibels(const double* values, int start, int count)
{
    double sum = 0;
    for (int i = start; i < start + count; ++i)
        sum += decibelsOf(values[i]);
    return sum / count;
}

}

void CoreButl::setp0(long n, double* to)
{
    std::fill_n(to, std::max(n, 0L), 0.0);
}

void CoreButl::movp0(long n, double* to, const double* from)
{
    // A negative n would turn into a huge byte count. memmove, unlike memcpy, allows the two rows
    // to overlap.
    if (n > 0)
        std::memmove(to, from, n * sizeof *to);
}

void CoreButl::movp0(long size, long n, double* to, const double* from)
{
    // The size limits only the zeros, not the copy, so `to` needs room for n values even if n is
    // larger than size.
    movp0(n, to, from);
    setp0(size - n, to + n);
}

void CoreButl::movp0(long size, long n, double* to, const double* from, double gain)
{
    movp0(size, n, to, from);
    if (gain == 1 || gain == 0)
        return;
    for (long i = 0; i < n; ++i)
        to[i] *= gain;
}

void CoreButl::movp0(long lead, long size, long n, double* to, const double* from)
{
    // Copying first matters when `from` lies in the lead, as when a row is shifted within its own
    // buffer. With lead 2, size 6 and n 3 the result is two zeros, three values, one zero.
    movp0(size - lead, n, to + lead, from);
    setp0(lead, to);
}

double CoreButl::getgn(const double* values, long start, long n)
{
    double largest = 0;
    // A NaN never replaces the largest value, since comparisons with it are false.
    for (long i = start; i < start + n; ++i)
        largest = std::max(largest, std::fabs(values[i]));
    return largest;
}

long CoreButl::gettg(double* const* channels, short channel, long start, long count, double threshold)
{
    if (count < 1)
        return 0;
    const double* samples = channels[channel] + start;
    return std::count_if(samples, samples + count,
                         [&](double sample) { return std::fabs(sample) > threshold; });
}

double CoreButl::envsv(double position, int count, const double* values, double step, double& next,
                       bool skipFirst)
{
    // With step 10, position 25 and values 0, 1, 4, 9 the place is 2.5: `next` becomes 9 and the
    // result is 4 + 5 * 0.5 = 6.5. With skipFirst position 0 belongs to values[1], so the curve
    // then needs two values at least.
    const double place = position / step;
    const double whole = std::floor(place);
    const int first = skipFirst ? 1 : 0;
    // Written as a negation so that a NaN position also ends here, not in the cast to int.
    if (!(whole >= 0))
        return next = values[first];
    // Compared as doubles, before the cast, so that a very large position can't overflow the
    // index.
    if (whole + first >= count - 1)
        return next = values[count - 1];
    const int index = static_cast<int>(whole) + first;
    next = values[index + 1];
    return values[index] + (next - values[index]) * (place - whole);
}

void CoreButl::fdecc(long n, double* values, short shape, bool rising)
{
    // fadeAt can't handle a single point, so it gets the value with which the fade begins.
    if (n == 1)
        values[0] = rising ? 0 : 1;
    // A falling fade is the rising one read backwards. The maximum with 0 removes small negative
    // results that rounding can leave in a window's sum.
    for (long i = 0; i < n && n > 1; ++i)
        values[i] = flush(std::max(fadeAt(shape, rising ? i : n - 1 - i, n), 0.0));
}

// Turns a fade in place into its complement, so that the two add up to 1 at each point.
void CoreButl::cfdcc(long n, double* values)
{
    for (long i = 0; i < n; ++i)
        values[i] = flush(1 - values[i]);
}

void CoreButl::windw(double* values, long n, short type)
{
    for (long i = 0; i < n; ++i)
        values[i] *= windowAt(type, i, n);
}

void CoreButl::fixbd(double* values, int n, double fraction, int reference)
{
    if (n < 1)
        return;
    // With n = 100 and fraction 0.1 the edge is 5: the last 5 values and the first 40 are pulled.
    // With fraction 0 both loops are empty, so their divisions by the edge don't take place.
    const double edge = 0.5 * n * fraction;
    const int tail = std::clamp(toint(edge), 0, n);
    const int head = toint(std::min<double>(n, 8 * edge));

    // The target must be known before the loops, because they change the values it is taken from.
    double target;
    if (reference > 0 && reference < n) {
        target = decibelsOf(values[reference]);
    } else {
        const int width = std::clamp(toint(n - 2 * edge), 1, n);
        const int start = n / 2 - width / 2;
        target = start + width < n ? meanDecibels(values, start, width) : meanDecibels(values, 0, n);
    }

    // Weight 0 keeps a value and weight 1 sets it to the target. The mix is made in decibels:
    // halfway between -60 and -20 is -40.
    const auto pull = [&](double& value, double weight) {
        const double level = decibelsOf(value);
        value = gainOf(level + (target - level) * weight);
    };
    // The weight grows towards the end, in the example from 0 at index 95 to 0.8 at index 99. At
    // the start it falls from 1 at index 0 to 0.5 at index 20.
    for (int i = n - tail; i < n; ++i)
        pull(values[i], (edge + i - n) / edge);
    for (int i = 0; i < head; ++i)
        pull(values[i], (std::min<double>(n, 8 * edge) - i) / std::min<double>(n, 8 * edge));
}
