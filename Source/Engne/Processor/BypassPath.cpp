#include "BypassPath.h"

void BypassPath::prcss(const HostBlock& block)
{
    const double gain = outputGain * level;
    std::array<double, 512> leaving;
    for (long done = 0; done < block.frames;) {
        const long count = std::min<long>({block.frames - done, leaving.size(), ring.size() - delay});
        ring.forRows(next + delay, count, [&](Stereo row, long at, long length) {
            for (const int channel : {0, 1})
                block.inputs.read(channel, done + at, length, inputGain, row[channel]);
        });
        for (const int channel : {0, 1}) {
            ring.forRows(next, count, [&](Stereo row, long at, long length) {
                for (long i = 0; i < length; ++i)
                    leaving[at + i] = clipped(row[channel][i] * gain, ceiling);
            });
            block.outputs.write(channel, done, count, leaving.data());
        }
        next += count;
        done += count;
    }
}
