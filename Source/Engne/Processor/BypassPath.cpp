#include "BypassPath.h"

void BypassPath::prcss(const HostBlock& block)
{
    std::array<double, 512> samples;
    for (long done = 0; done < block.frames;) {
        const long count = std::min<long>({block.frames - done, samples.size(), ring.size() - delay});
        takeIn(block.part(done, count), next);
        for (const int channel : {0, 1}) {
            for (long i = 0; i < count; ++i)
                samples[i] = leaving(channel, i);
            block.outputs.write(channel, done, count, samples.data());
        }
        next += count;
        differs = std::max(differs - count, 0L);
        done += count;
    }
}

void BypassPath::takeIn(const HostBlock& block, long position) const
{
    const auto hear = [&](const StereoRing& to, int first) {
        to.forRows(position + delay, block.frames, [&](Stereo row, long at, long count) {
            for (const int channel : {0, 1})
                block.inputs.read(first + channel, at, count, row[channel]);
        });
    };
    hear(ring, 0);
    if (block.inputs.channels > 3)
        hear(sideChain, 2);
}

double BypassPath::dry(int channel, long frame) const
{
    return clipped(ring.sample(channel, next + frame) * gain * level, ceiling);
}

double BypassPath::leaving(int channel, long frame) const
{
    const double sample = dry(channel, frame);
    if (frame >= differs)
        return sample;
    const long length = difference.size(), at = std::max(length - differs + frame, 0L);
    return sample + Stereo(difference)[channel][at] * static_cast<double>(length - at) / length;
}

bool BypassPath::sounds() const
{
    bool found = ring.sounds(next - difference.size(), delay + difference.size());
    for (const int channel : {0, 1}) {
        const double* rest = Stereo(difference)[channel];
        found = found || (differs > 0 && std::any_of(rest, rest + difference.size(), isAudible));
    }
    return found;
}
