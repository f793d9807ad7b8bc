#include "Synchronisation.h"

#include <algorithm>
#include <cmath>

namespace {

// In this file, a signal is a function that calculates the sample at an index, so it needs no buffer.

template <class Signal>
long peak(long count, Signal signal)    // returns where the largest value above 0 first occurs, or −1
{
    double largest = 0;
    long place = -1;
    for (long i = 0; i < count; ++i)
        if (const double value = signal(i); value > largest) {
            largest = value;
            place = i;
        }
    return place;
}

template <class Signal>
auto magnitudeOf(Signal signal)
{
    return [signal](long i) { return std::abs(signal(i)); };
}

template <class Signal>
long firstAbove(long count, Signal signal, double partOfPeak)
{
    const long highest = peak(count, signal);
    if (highest < 0)
        return -1;
    const double threshold = signal(highest) * partOfPeak;
    for (long i = 0; i < count; ++i)
        if (signal(i) > threshold)
            return i;
    return -1;
}

// Returns the position of the peak. Ignores the signal after the first half-wave that exceeds `threshold`.
template <class Signal>
long firstPeak(long count, Signal signal, double threshold)
{
    long end = 0;
    for (bool exceeded = false; end < count && !(exceeded && signal(end) <= 0); ++end)
        exceeded = exceeded || signal(end) > threshold;
    return peak(end, signal);
}

}

long SyncSearch::synch(const Response& response, long firstPoint) const
{
    if (alignment.raw)
        return 0;
    const long point = search(response, firstPoint);
    if (response.displacement == 0)
        return point;
    return std::min(std::max(point + response.displacement, 0L), std::ssize(response.left) - 1);
}

long SyncSearch::search(const Response& response, long firstPoint) const
{
    const long count = std::ssize(response.left);
    const double sign = positive || alignment.firstPeak ? 1 : -1;
    const auto left = [&](long i) { return sign * response.left[i]; };
    const auto right = [&](long i) { return sign * response.right[i]; };
    const auto weighted = [&](long i) {
        return left(i) * (1 - alignment.balance) + right(i) * alignment.balance;
    };

    if (alignment.hrtf) {
        const auto both = [&](long i) { return i < count ? left(i) : right(i - count); };
        long point = peak(2 * count, both);
        if (point < 0)
            point = peak(2 * count, magnitudeOf(both));
        return point < count ? point : point - count;
    }

    if (alignment.train && response.index != 0)
        return firstPoint;
    if (alignment.train && trainThreshold > 0) {
        long point = firstAbove(count, weighted, trainThreshold);
        if (point < 0)
            point = firstAbove(count, magnitudeOf(weighted), trainThreshold);
        return std::max(point, 0L);
    }

    if (alignment.jitter && !alignment.firstPeak) {
        const double leftPeak = std::max(peak(count, left), 0L), rightPeak = std::max(peak(count, right), 0L);
        return static_cast<long>((1 - alignment.balance) * leftPeak + alignment.balance * rightPeak);
    }

    const long point = alignment.firstPeak ? firstPeak(count, weighted, alignment.firstPeakThreshold)
                                           : peak(count, weighted);
    if (point >= 0)
        return point;
    return response.index != 0 ? firstPoint : peak(count, magnitudeOf(weighted));
}

bool SyncSearch::inphs(std::span<const double> samples)
{
    double highest = 0, lowest = 0;
    for (const double sample : samples) {
        highest = std::max(highest, sample);
        lowest = std::min(lowest, sample);
    }
    return highest > -lowest;
}
