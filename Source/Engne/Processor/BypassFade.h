#pragma once

#include "HostBlock.h"
#include "StereoBuffer.h"

#include <atomic>

// The crossfade of a bypass switch, over as many host blocks as it takes. Meanwhile both ways are rendered.
class BypassFade {
public:
    static constexpr long grain = 512;          // frames; fades are multiples of it
    static constexpr long mostFrames = 4096;    // that are mixed at a time

    void build(const CoreSptr<CorePool>& pool);
    void setLengths(long framesToProgram, long framesToBypass);    // of the next fades; below a grain none

    // The program only has dry sound at first, so its fade begins after that. A long one ends no later for
    // it, and the short one takes a grain.
    void startToProgram(long dryFrames, bool slowly);
    bool startToBypass();    // from the share that the program has now; false when that switch has no fade
    void jump(bool toProgram);
    void end() { left = 0; }
    long framesLeft() const { return left; }
    bool leadsToProgram() const { return endsAtProgram; }    // any thread may ask

    double share(long frame) const;    // the program's, so many frames from now

    // Where the two ways render to. Mixing takes as many frames from them as the block has.
    HostBlock::Outputs bypassed() const { return outputs(dry); }
    HostBlock::Outputs processed() const { return outputs(wet); }
    void mix(const HostBlock& block);

private:
    static HostBlock::Outputs outputs(const StereoBuffer& buffer);

    long toProgram = 0, toBypass = 0;
    long left = 0;
    long length = grain;    // of the ramp, at the end
    double first = 0;       // the program's share where it begins
    std::atomic<bool> endsAtProgram = false;
    StereoBuffer dry, wet;
};
