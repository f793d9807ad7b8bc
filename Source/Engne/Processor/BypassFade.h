#pragma once

#include "HostBlock.h"
#include "StereoBuffer.h"

#include <atomic>

// The crossfade between the dry sound and the program. It can last for several host blocks. During the fade,
// the caller renders both sounds.
class BypassFade {
public:
    static constexpr long grain = 512;          // length of the shortest fade, in frames
    static constexpr long mostFrames = 4096;    // most frames that `mix` can take in one call

    void build(const CoreSptr<CorePool>& pool);
    // Sets the lengths of the next fades, in frames, rounded down to multiples of `grain`. With a length of
    // 0, the sound changes to the bypass at once, and a fade to the program takes one grain.
    void setLengths(long framesToProgram, long framesToBypass);

    // Starts the fade to the program, after `dryFrames` frames of only dry sound. A quick fade lasts one
    // grain. A slow fade ends after the length from setLengths, counted from this call, but lasts at least
    // one grain.
    void startToProgram(long dryFrames, bool slowly);
    bool startToBypass();         // starts from the present mix; returns false if the length is 0
    void jump(bool toProgram);    // switches without a fade
    void end() { left = 0; }
    long framesLeft() const { return left; }
    // Returns whether the program is heard once any fade has ended. Any thread may call this.
    bool leadsToProgram() const { return endsAtProgram; }

    double share(long frame) const;    // returns the program's share, 0 to 1, `frame` frames from now

    // Buffers to render into: bypassed() for the dry sound, and processed() for the program's. `mix` blends
    // both into the outputs of `block`.
    HostBlock::Outputs bypassed() const { return outputs(dry); }
    HostBlock::Outputs processed() const { return outputs(wet); }
    void mix(const HostBlock& block);

private:
    static HostBlock::Outputs outputs(const StereoBuffer& buffer);

    long lengthToProgram = 0, lengthToBypass = 0;
    long left = 0;
    long length = grain;    // frames in which the mix changes, without the dry frames before them
    double first = 0;       // program's share when the mix begins to change
    std::atomic<bool> endsAtProgram = false;
    StereoBuffer dry, wet;
};
