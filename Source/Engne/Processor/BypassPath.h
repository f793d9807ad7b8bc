#pragma once

#include "CoreSmph.h"
#include "HostBlock.h"
#include "StereoRing.h"

#include <atomic>

// The bypass path: plays the dry input, with the same delay as the program's sound. It records the input even
// while only the program is heard, so that the bypass can start at any moment. Positions are the same as in
// the program's output ring.
struct BypassPath {
    // The caller must hold `lock` or CorePrcs::blockLock.
    void prcss(const HostBlock& block);    // records a block, and plays the delayed sound
    void takeIn(const HostBlock& block, long position) const;    // records a block at `position` + `delay`
    double dry(int channel, long frame) const;        // returns the dry sample that is due in `frame` frames
    double leaving(int channel, long frame) const;    // returns dry(), smoothed after a sudden change

    bool sounds() const;    // returns whether sound was just played, or is still to be played
    void forget()
    {
        ring.clear();
        sideChain.clear();
        differs = 0;
    }

    CoreSmph lock;    // held while a block is played here, and briefly for changes
    StereoRing ring;
    StereoRing sideChain;    // side chain, recorded for the program; empty unless the program needs one
    long next = 0;           // position of the next sample to play
    long delay = 0;          // delay of the dry sound, in samples

    double gain = 1;                  // gain that the program's controls and trims give the dry sound
    std::atomic<double> level = 1;    // the setup's GAINBYPASS as a factor; 0 while the dry sound is muted
    double ceiling = 1;               // absolute value to which louder samples are clipped

    // The old sound minus the new one at the last sudden change. It is added to the output, and fades out, so
    // that the change doesn't click.
    StereoBuffer difference;
    long differs = 0;    // frames until the difference has faded out
};

inline double clipped(double sample, double ceiling)
{
    if (sample > -ceiling && sample < ceiling)
        return sample;
    return sample > 0 ? ceiling : sample < 0 ? -ceiling : 0;    // NaN becomes 0
}
