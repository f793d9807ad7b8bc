#include "BypassFade.h"

#include <algorithm>

void BypassFade::build(const CoreSptr<CorePool>& pool)
{
    dry = StereoBuffer(pool, mostFrames);
    wet = StereoBuffer(pool, mostFrames);
}

void BypassFade::setLengths(long framesToProgram, long framesToBypass)
{
    lengthToProgram = framesToProgram - framesToProgram % grain;
    lengthToBypass = framesToBypass - framesToBypass % grain;
}

void BypassFade::startToProgram(long dryFrames, bool slowly)
{
    first = 0;
    endsAtProgram = true;
    length = std::max(slowly ? lengthToProgram - dryFrames : 0, grain);
    left = dryFrames + length;
}

bool BypassFade::startToBypass()
{
    if (lengthToBypass == 0)
        return false;
    first = share(0);
    endsAtProgram = false;
    left = length = lengthToBypass;
    return true;
}

void BypassFade::jump(bool toProgram)
{
    left = 0;
    endsAtProgram = toProgram;
}

double BypassFade::share(long frame) const
{
    const double way = static_cast<double>(length - left + frame) / (length - 1);
    const double last = endsAtProgram ? 1 : 0;
    return first + (last - first) * std::clamp(way, 0.0, 1.0);
}

void BypassFade::mix(const HostBlock& block)
{
    const Stereo bypassed = dry, processed = wet;
    for (const int channel : {0, 1}) {
        for (long i = 0; i < block.frames; ++i) {
            double& mixed = processed[channel][i];
            mixed = (1 - share(i)) * bypassed[channel][i] + share(i) * mixed;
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
