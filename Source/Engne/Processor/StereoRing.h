#pragma once

#include "Levels.h"
#include "StereoBuffer.h"

#include <algorithm>

// A ring buffer with two channels. Positions can be larger than its length: they wrap around. The length must
// be a power of two. So equal blocks from position 0 on never cross the buffer's end, if their length is a
// smaller power of two.
class StereoRing {
public:
    StereoRing() = default;
    StereoRing(const CoreSptr<CorePool>& pool, long length) : samples(pool, length), mask(length - 1) {}

    long size() const { return samples.size(); }
    bool empty() const { return size() == 0; }
    Stereo at(long position) const { return Stereo(samples) + (position & mask); }
    double& sample(int channel, long position) const { return at(position)[channel][0]; }

    // Calls act(row, done, count) for each contiguous row of the samples from `position` on: there are two
    // rows if the samples cross the buffer's end. `done` is the number of samples before the row.
    template <class Act>
    void forRows(long position, long count, Act act) const
    {
        for (long done = 0; done < count && !empty();) {
            const long row = std::min(count - done, size() - ((position + done) & mask));
            act(at(position + done), done, row);
            done += row;
        }
    }
    void copy(long position, const StereoRing& source, long from, long count, const double (&gains)[2]) const
    {
        forRows(position, count, [&](Stereo to, long done, long length) {
            source.forRows(from + done, length, [&](Stereo row, long at, long part) {
                for (const int channel : {0, 1}) {
                    const double gain = gains[channel], *const samples = row[channel];
                    double* const target = to[channel] + at;
                    for (long i = 0; i < part; ++i)
                        target[i] = samples[i] * gain;
                }
            });
        });
    }
    bool sounds(long position, long count) const
    {
        bool found = false;
        forRows(position, count, [&](Stereo row, long, long length) {
            for (const int channel : {0, 1})
                found = found || std::any_of(row[channel], row[channel] + length, isAudible);
        });
        return found;
    }
    void shift(long samples) const    // moves all samples to positions that are `samples` later
    {
        for (const int channel : {0, 1}) {
            double* const row = at(0)[channel];
            std::rotate(row, row + size() - (samples & mask), row + size());
        }
    }
    void clear() const
    {
        for (const int channel : {0, 1})
            std::fill_n(at(0)[channel], size(), 0.0);
    }

private:
    StereoBuffer samples;
    long mask = 0;
};
