#pragma once

#include "HostBlock.h"
#include "StereoBuffer.h"

// The crossfade of a bypass switch, over as many host blocks as it takes. Meanwhile both ways are rendered.
class BypassFade {
public:
    enum Direction { toProgram, toBypass };
    static constexpr long mostFrames = 4096;    // that are mixed at a time

    BypassFade() = default;
    BypassFade(const CoreSptr<CorePool>& pool, long framesToProgram, long framesToBypass);

    bool start(Direction newDirection);    // false when that switch has no fade
    void stop() { left = 0; }
    long framesLeft() const { return left; }

    // Where the two ways render to. Mixing takes as many frames from them as the block has.
    HostBlock::Outputs bypassed() const { return outputs(dry); }
    HostBlock::Outputs processed() const { return outputs(wet); }
    void mix(const HostBlock& block);

private:
    static HostBlock::Outputs outputs(const StereoBuffer& buffer);

    long lengths[2] = {};
    Direction direction = toProgram;
    long left = 0;
    StereoBuffer dry, wet;
};
