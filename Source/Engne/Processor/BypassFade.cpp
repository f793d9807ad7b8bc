#include "BypassFade.h"

BypassFade::BypassFade(const CoreSptr<CorePool>& pool, long framesToProgram, long framesToBypass)
    : lengths{framesToProgram, framesToBypass}
{
    if (framesToProgram > 0) {
        dry = StereoBuffer(pool, mostFrames);
        wet = StereoBuffer(pool, mostFrames);
    }
}

bool BypassFade::start(Direction newDirection)
{
    direction = newDirection;
    left = lengths[direction];
    return left > 0;
}

void BypassFade::mix(const HostBlock& block)
{
    const Stereo bypassed = dry, processed = wet;
    const double step = 1.0 / (lengths[direction] - 1);
    const long faded = lengths[direction] - left;
    for (const int channel : {0, 1}) {
        for (long i = 0; i < block.frames; ++i) {
            const double arrived = (faded + i) * step;
            const double share = direction == toProgram ? arrived : 1 - arrived;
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
