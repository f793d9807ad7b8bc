/*
 * Measures the levels of sampled signals and aligns signals with each other. One group of methods
 * works on levels: shrnk reduces a signal to one peak per block, soffs searches these peaks for a
 * change, and soff2 compares two signals that way. The other group finds the distance in time
 * between two signals: offst by deconvolution, find by correlation, and bsync by trying shifts
 * after it has matched the gain. The two FFT methods take their buffers from the object's pool,
 * while sub_i, setgn, sync_ and bsync change an array in place.
 */
#include "CoreDysm.h"

#include "CoreButl.h"
#include "FftInterface.h"
#include "Levels.h"
#include "Report.h"

#include <algorithm>
#include <memory>

namespace {

// Divides a signal into blocks of equal length, which needn't be a whole number of samples.
struct Blocks {
    Blocks(int micros, int rate) : length(CoreButl::tpfud(rate, micros)) {}

    // Each block ends where the next one begins, because both positions are rounded down from
    // multiples of the same length. With a length of 2.5, blocks begin at 0, 2, 5 and 7, so they
    // hold two or three samples.
    int begin(int block) const { return CoreButl::toint(std::floor(block * length)); }
    int holding(int sample) const { return CoreButl::toint(std::floor(sample / length)); }
    int count(unsigned samples) const
    {
        // An incomplete last block counts, too: 6 samples in blocks of 2.5 make 3 blocks. A length
        // of 0 gives no blocks instead of a division by zero.
        return length > 0 ? CoreButl::toint(std::ceil(samples / length)) : 0;
    }

    const double length;
};

// Owns the state of an FFT together with the function that frees this kind of state, so it's
// released on each way out of a method.
template <class Spec>
using Transform = std::unique_ptr<Spec, void (*)(Spec*)>;

CoreArpl<ARCH_TYPE64FC> spectrum(const CoreSptr<CorePool>& pool, long points)
{
    CoreArpl<ARCH_TYPE64FC> made;
    made.init_(pool, CorePool::bytes, points * long{sizeof(ARCH_TYPE64FC)}, "DYSM");
    return made;
}

ARCH_TYPE64FC quotient(ARCH_TYPE64FC y, ARCH_TYPE64FC x)
{
    const double power = x.re * x.re + x.im * x.im;
    return {(y.re * x.re + y.im * x.im) / power, (y.im * x.re - y.re * x.im) / power};
}

}

// Levels

// A block that reaches the signal's end isn't measured: its peak is 0.
void CoreDysm::shrnk(const CoreArry<double>& input, CoreArry<double>& output, int micros, int rate)
{
    const Blocks blocks(micros, rate);
    output.init_(static_cast<unsigned>(blocks.count(input.size())));
    for (int i = 0; i < std::ssize(output) && blocks.begin(i + 1) < std::ssize(input); ++i)
        output[i] = getgn(input, blocks.begin(i), blocks.begin(i + 1));
}

// Returns the start of the first block, from the one that holds `pos`, whose level is above the
// level at `pos` minus `range`. A negative range therefore looks for a rise: from -40 dB, a range
// of -20 gives a threshold of -20 dB. If no block is loud enough, the result is where the block
// after the last one would begin.
int CoreDysm::soffs(const CoreArry<double>& x, int pos, double range, int micros, int rate)
{
    const Blocks blocks(micros, rate);
    CoreArry<double> peaks;
    shrnk(x, peaks, micros, rate);
    if (peaks.empty())
        return 0;

    int block = std::max(blocks.holding(pos), 0);
    const double threshold = decibelsOf(peaks[block]) - range;
    while (block < std::ssize(peaks) && !(decibelsOf(peaks[block]) > threshold))
        ++block;
    return blocks.begin(block);
}

// Positive if the change comes later in a than in b. Both positions are starts of blocks, so the
// result is only as fine as the block length.
int CoreDysm::soff2(const CoreArry<double>& a, const CoreArry<double>& b, int pos, double range, int micros,
                    int rate)
{
    return soffs(a, pos, range, micros, rate) - soffs(b, pos, range, micros, rate);
}

void CoreDysm::sub_i(CoreArry<double>& a, const CoreArry<double>& b)
{
    const unsigned count = std::min(a.size(), b.size());
    std::transform(a.begin(), a.begin() + count, b.begin(), a.begin(), std::minus());
}

double CoreDysm::getgn(const CoreArry<double>& a, int from, int to)
{
    const int start = std::max(from, 0);
    return CoreButl::getgn(a.data(), start, std::min<long>(to, a.size()) - start);
}

void CoreDysm::setgn(CoreArry<double>& a, double gain)
{
    for (double& sample : a)
        sample *= gain;
}

double CoreDysm::bserr(const CoreArry<double>& a, const CoreArry<double>& b, int from, int to, int offset)
{
    // Both indices must stay inside their arrays. With an offset of -3, the loop starts at 3 so
    // that b is read from 0; a positive offset can end it sooner.
    const long end = std::min({long{to}, long{a.size()}, long{b.size()} - offset});
    double largest = 0;
    for (long i = std::max({from, 0, -offset}); i < end; ++i)
        largest = std::max(largest, a.data()[i] - b.data()[i + offset]);
    return largest;
}

// Alignment

void CoreDysm::sync_(CoreArry<double>& a, int shift)
{
    const long distance = std::min<long>(std::abs(long{shift}), a.size());
    // A positive shift moves samples towards the start, a negative one towards the end: {1, 2, 3,
    // 4} becomes {2, 3, 4, 0} for 1 and {0, 1, 2, 3} for -1. The ranges overlap, so each direction
    // needs its own copy function.
    if (shift > 0)
        std::fill(std::copy(a.begin() + distance, a.end(), a.begin()), a.end(), 0.0);
    else
        std::fill(a.begin(), std::copy_backward(a.begin(), a.end() - distance, a.end()), 0.0);
}

// Deconvolves b by a. The result is the impulse response that turns a into b. The position of its peak is the
// delay.
int CoreDysm::offst(const CoreArry<double>& a, const CoreArry<double>& b, int start) const
{
    const int count = static_cast<int>(std::min(a.size(), b.size()));
    if (count == 0)
        return -2;

    const long points = CoreButl::getp2(count);
    const auto response = spectrum(pool, points);
    const auto target = spectrum(pool, points);
    for (int i = 0; i < count; ++i) {
        response[i].re = a[i];
        // Samples of b before `start` are treated as silence, so they don't influence the impulse
        // response.
        target[i].re = i < start ? 0 : b[i];
    }

    ComplexFft* made = nullptr;
    afic_(&made, CoreButl::geto2(points), FftScalesInverse, 2);
    const Transform<ComplexFft> transform(made, affc_);
    affci(response.data(), transform.get(), nullptr);
    affci(target.data(), transform.get(), nullptr);
    std::transform(target.begin(), target.end(), response.begin(), response.begin(), quotient);
    afrci(response.data(), transform.get(), nullptr);

    int peak = 0;
    double highest = 0;
    for (int i = 1; i < count; ++i)
        if (std::abs(response[i].re) > highest) {
            highest = std::abs(response[i].re);
            peak = i;
        }
    const auto first = std::find_if(b.begin(), b.begin() + count, [](double sample) { return sample != 0; });
    // If the first sample of b that isn't 0 and the peak are both at 100, this gives 200 - 2 - 100
    // = 98. The -2 for empty signals is the same formula with both at 0.
    return 2 * static_cast<int>(first - b.begin()) - 2 - peak;
}

CoreDysm::Place CoreDysm::find(const CoreArry<double>& response, const CoreArry<double>& signal, int furthest,
                               double period) const
{
    // The correlation is circular: without zeros at the end, samples shifted past one end would reappear at
    // the other.
    const long points = CoreButl::getp2(std::max(response.size(), signal.size()) + long{furthest} + 1);
    CoreArpl<double> sums, reversed;
    sums.init_(pool, CorePool::doubles, points, "DYSM");
    reversed.init_(pool, CorePool::doubles, points, "DYSM");
    std::ranges::copy(response, sums.begin());
    // Reverses the signal around index 0, so that multiplying the spectra gives a correlation
    // instead of a convolution. Sample 0 stays in place, and sample 1 goes to points - 1.
    for (long i = 0; i < std::ssize(signal); ++i)
        reversed[(points - i) % points] = signal[i];

    RealFft* made = nullptr;
    afir_(&made, CoreButl::geto2(points), FftScalesInverse, 2);
    const Transform<RealFft> transform(made, affr_);
    affri(sums.data(), transform.get(), nullptr);
    affri(reversed.data(), transform.get(), nullptr);
    ampfi(reversed.data(), sums.data(), static_cast<int>(points));
    afrri(sums.data(), transform.get(), nullptr);

    // Sums for negative distances are at the end of the array: -3 is read from points - 3.
    const auto sumAt = [&](int distance) { return sums[(distance + points) % points]; };
    // Searches outwards from the middle. Only a higher value replaces the best one, so the nearest
    // of equal candidates wins.
    const auto highest = [](int middle, int reach, auto heightAt) {
        int best = middle;
        for (int distance = 1; distance <= reach; ++distance)
            for (const int candidate : {middle + distance, middle - distance})
                if (heightAt(candidate) > heightAt(best))
                    best = candidate;
        return best;
    };
    int middle = 0, reach = furthest;
    // At exactly two samples per period, the sine below would be 0. Without a usable period, the
    // search for the highest absolute sum covers the whole range.
    if (period > 2) {
        // The correlation oscillates with the tone, so this search uses its envelope. The envelope is
        // calculated from each value and the slope there.
        const double quadrature = 0.5 / std::sin(2 * CoreButl::dCpi / period);
        // For a sine of amplitude A, the scaled difference of the two neighbours is A times the
        // cosine, so the hypotenuse is A at each point of the oscillation.
        middle = highest(0, furthest, [&](int distance) {
            return std::hypot(sumAt(distance), (sumAt(distance + 1) - sumAt(distance - 1)) * quadrature);
        });
        // Half a period away, the inverted tone would match, too. So the second search covers only a quarter
        // of a period on each side.
        reach = static_cast<int>(std::lround(period / 4));
    }
    const int best = highest(middle, reach, [&](int distance) { return std::abs(sumAt(distance)); });
    return {best, sumAt(best) < 0};
}

void CoreDysm::bsync(const CoreArry<double>& a, CoreArry<double>& b, int from, int to, int count,
                     CoreAnsx& log)
{
    // The gain must be matched before the shifts are tried, because bserr compares absolute sample
    // values.
    const double peak = getgn(b, from, to);
    const double gain = peak > 0 ? getgn(a, from, to) / peak : 1;
    setgn(b, gain);
    log += formatted("AJUST GAIN DEDIDIRUVU: %G\n", decibelsOf(gain));

    int best = 0;
    double smallest = bserr(a, b, from, to, 0);
    // Tries small shifts first and needs a smaller error to replace the best one, so the shortest
    // of equally good shifts is kept.
    for (int distance = 1; distance < count; ++distance)
        for (const int candidate : {distance, -distance}) {
            const double error = bserr(a, b, from, to, candidate);
            if (error < smallest) {
                smallest = error;
                best = candidate;
            }
        }
    sync_(b, best);
}
