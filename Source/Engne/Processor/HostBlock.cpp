#include "HostBlock.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Returns 0 for NaN, infinity and the tiniest doubles, which must not get into a filter.
template <class Sample>
double cleaned(Sample sample)
{
    constexpr double silent = std::is_same_v<Sample, double> ? 1e-300 : -1;
    const double magnitude = std::abs(static_cast<double>(sample));
    return magnitude > silent && magnitude <= std::numeric_limits<double>::max() ? sample : 0;
}

template <class Sample>
void take(const void* row, long begin, long count, double* to)
{
    const Sample* from = static_cast<const Sample*>(row) + begin;
    for (long i = 0; i < count; ++i)
        to[i] = cleaned(from[i]);
}

template <class Sample>
void put(void* row, long begin, long count, const double* from, bool replacing)
{
    Sample* to = static_cast<Sample*>(row) + begin;
    if (replacing)
        for (long i = 0; i < count; ++i)
            to[i] = static_cast<Sample>(from[i]);
    else
        for (long i = 0; i < count; ++i)
            to[i] += static_cast<Sample>(from[i]);
}

}

void HostBlock::Inputs::read(int channel, long begin, long count, double* to) const
{
    const void* row = rows[std::min(channel, std::max(channels - 1, 0))];
    (doubles ? take<double> : take<float>)(row, first + begin, count, to);
}

void HostBlock::Outputs::write(int channel, long begin, long count, const double* from) const
{
    (doubles ? put<double> : put<float>)(rows[channel], first + begin, count, from, replacing);
}

void HostBlock::Outputs::silence(long count) const
{
    static constexpr std::array<double, 512> zeros{};
    for (long done = 0; done < count; done += zeros.size())
        for (const int channel : {0, 1})
            write(channel, done, std::min<long>(count - done, zeros.size()), zeros.data());
}

long HostBlock::silentFrames() const
{
    const auto silence = [this](const auto* row) {
        const auto* const begin = row + inputs.first;
        return std::find_if(begin, begin + frames, [](auto sample) { return sample != 0; }) - begin;
    };
    long least = frames;
    for (int channel = 0; channel < inputs.channels; ++channel) {
        const void* const row = inputs.rows[channel];
        least = std::min(least, inputs.doubles ? silence(static_cast<const double*>(row))
                                               : silence(static_cast<const float*>(row)));
    }
    return least;
}

HostBlock HostBlock::part(long begin, long count) const
{
    HostBlock part = *this;
    part.inputs.first += begin;
    part.outputs.first += begin;
    part.frames = count;
    return part;
}
