#include "BypassFade.h"

#include <algorithm>

BypassFade::BypassFade(const CoreSptr<CorePool>& pool) : dry(pool, mostFrames), wet(pool, mostFrames) {}

void BypassFade::setLengths(long framesToProgram, long framesToBypass)
{
    toProgram = framesToProgram - framesToProgram % grain;
    toBypass = framesToBypass - framesToBypass % grain;
}

void BypassFade::startToProgram(long dryFrames, bool slowly)
{
    first = 0;
    last = 1;
    length = std::max(slowly ? toProgram - dryFrames : 0, grain);
    left = dryFrames + length;
}

bool BypassFade::startToBypass()
{
    if (toBypass == 0)
        return false;
    first = share(0);
    last = 0;
    left = length = toBypass;
    return true;
}

void BypassFade::stop(double share)
{
    left = 0;
    last = share;
}

double BypassFade::share(long frame) const
{
    const double way = static_cast<double>(length - left + frame) / (length - 1);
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
