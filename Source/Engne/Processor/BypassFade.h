#pragma once

#include "HostBlock.h"
#include "StereoBuffer.h"

// The crossfade of a bypass switch, over as many host blocks as it takes. Meanwhile both ways are rendered.
class BypassFade {
public:
    static constexpr long grain = 512;          // frames; fades are multiples of it
    static constexpr long mostFrames = 4096;    // that are mixed at a time

    BypassFade() = default;
    BypassFade(const CoreSptr<CorePool>& pool, long framesToProgram, long framesToBypass);

    // Both answer false when that switch has no fade. The program only has dry sound at first, so its fade
    // begins after that, and ends no later if it is long enough.
    bool startToProgram(long dryFrames);
    bool startToBypass();
    void stop() { left = 0; }
    long framesLeft() const { return left; }

    // Where the two ways render to. Mixing takes as many frames from them as the block has.
    HostBlock::Outputs bypassed() const { return outputs(dry); }
    HostBlock::Outputs processed() const { return outputs(wet); }
    void mix(const HostBlock& block);

private:
    bool start(long frames, double from, double to);
    static HostBlock::Outputs outputs(const StereoBuffer& buffer);

    long toProgram = 0, toBypass = 0;
    long left = 0;
    long length = 0;               // of the ramp, at the end
    double first = 0, last = 0;    // the program's share where it begins and ends
    StereoBuffer dry, wet;
};
