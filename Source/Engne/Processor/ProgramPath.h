#pragma once

#include "ControlGain.h"
#include "HostBlock.h"
#include "ProgramGains.h"
#include "ProgramRings.h"

struct BypassPath;

// The program path: leads the host's sound into the program, and the program's sound back to the host. Its
// twin, BypassPath, leads the sound past the program. For each part of a block, CorePrcs::prcpr makes the
// calls below. In another order, the program or the host would get old sound from the rings.
//
//     follow, glide         read the program's gains, and let the gains of the input glide to these
//     BypassPath::takeIn    records the part as it came from the host; in a crossfade, this is already done
//     takeIn                copies that recording into the input ring, with the gains of the input
//     Worker::handOn        processes the quanta that are now complete, or passes them to the worker thread
//     putOut                gives the host what is due from the output ring, and moves `rings.next` on
//
// Callers must hold CorePrcs::blockLock, which is also part of a Pause. Otherwise, positions in the rings
// could change while a part is being copied, and the host would get the wrong samples.
//
// A worker thread may still process one quantum while the audio thread takes in the next. The two threads use
// different positions in the rings, but the same `road` and `quantum`. So these two values must only change
// under a Pause or a Detour, which wait for the worker thread. Otherwise, the program could process the
// beginning of a quantum with the old values and its end with the new ones, or follow a pointer in `road`
// that a load has just made invalid.
class ProgramPath {
public:
    explicit ProgramPath(const ProcessorSetup& setup) : setup(setup) {}

    void follow(CoreProg& program) { gains.follow(program, road, setup); }
    // `period` is the number of samples between program updates. The input trims reach their new values in
    // this time.
    void glide(long period);
    void settle();    // sets the gains of the input to those in `gains` at once, without a glide

    // Takes in a part of a block, which must not be longer than the setup's DSPBUFFER: the rings may have no
    // room for more. `bypass` must already have recorded the part.
    void takeIn(const HostBlock& part, const BypassPath& bypass);
    void putOut(const HostBlock& part);

    bool hasSideChain(const HostBlock& part) const;    // returns whether the program gets a side chain
    bool isSilent() const { return road.disabled || late; }    // returns whether putOut writes only silence

    ProgramRings rings;
    ProgramRoad road;
    ProgramGains gains;

    // Set by CorePrcs::Worker

    long quantum = 1;     // samples: the input is processed in multiples of this length
    bool late = false;    // whether the worker thread is late: the sound that is due isn't processed yet

private:
    const ProcessorSetup& setup;
    ControlGain inputControl;
    ChannelGains inputTrims;
};
