#include "BypassFade.h"

#include <algorithm>

BypassFade::BypassFade(const CoreSptr<CorePool>& pool, long framesToProgram, long framesToBypass)
    : toProgram(framesToProgram - framesToProgram % grain), toBypass(framesToBypass - framesToBypass % grain)
{
    if (toProgram > 0) {
        dry = StereoBuffer(pool, mostFrames);
        wet = StereoBuffer(pool, mostFrames);
    }
}

bool BypassFade::startToProgram(long dryFrames)
{
    if (!start(toProgram, 0, 1))
        return false;
    length = std::max(toProgram - dryFrames, grain);
    left = dryFrames + length;
    return true;
}

bool BypassFade::startToBypass()
{
    return start(toBypass, 1, 0);
}

bool BypassFade::start(long frames, double from, double to)
{
    left = length = frames;
    first = from;
    last = to;
    return frames > 0;
}

void BypassFade::mix(const HostBlock& block)
{
    const Stereo bypassed = dry, processed = wet;
    const double step = 1.0 / (length - 1);
    for (const int channel : {0, 1}) {
        for (long i = 0; i < block.frames; ++i) {
            const double way = std::max(length - left + i, 0L) * step;
            const double share = first + (last - first) * way;
            double& mixed = processed[channel][i];
            mixed = (1 - share) * bypassed[channel][i] + share * mixed;
        }
        block.outputs.write(channel, 0, block.frames, processed[channel]);
    }
    left -= block.frames;
}

HostBlock::Outputs BypassFade::outputs(const StereoBuffer& buffer)
{
    const Stereo rows = buffer;
    return {.rows = {rows.left, rows.right}, .doubles = true};
}
