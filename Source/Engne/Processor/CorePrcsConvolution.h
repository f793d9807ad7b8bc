#pragma once

#include "CoreCubr.h"
#include "CoreKrx7.h"
#include "CorePrcs.h"
#include "KernelSwap.h"

// The engines that play the program's responses: one for each H section, and a second one for the first
// section. That plays the rest of a hybrid response, or the other set of kernels while these are smoothed.
//
// Which engine plays a response? The one that the setup names, unless the program or the response needs
// another one: engineFor decides.
//
// What may be touched? The engines decide how long a piece is, and the rings are only lined up with that when
// blocks come back to the program (Bypass::leadThrough). So what chooses engines asks for a Detour, which
// keeps the blocks away until then. What the next block can take as it is asks for a Pause.
class CorePrcs::Convolution {
public:
    struct Section {
        std::unique_ptr<CoreKrx7> tailFade;
        std::unique_ptr<CoreCnvl> engine;
        short choice = -1;    // the engine's number; -1: none
        Stereo response;      // what the program mixes for it
    };

    explicit Convolution(CorePrcs& processor) : processor(processor), setup(processor.setup) {}
    void build();                    // as many sections as the setup allows
    void end(const Pause& pause);    // no block comes any more

    // The choice
    void release(const Detour& detour);                 // of all: the program goes
    void take(const Detour& detour);                    // another program is there; choose comes next
    bool choose(const Detour& detour, short engine);    // for all sections, this one where it fits
    short fastest(const Detour& detour);                // times the direct engines; choose comes next
    void adjustLoop(const Detour& detour);              // after another rate; choose does it, too

    // With the same engines
    void setImmediate(const Pause& pause, bool on);    // do new responses take over at once?
    void fitFades(const Pause& pause);                 // to the rate and the program's periods

    // For blocks
    void play(Stereo in, Stereo out, Stereo work, long count);
    void ahead(int frames);    // so many wait for a whole piece: what can be done with them already?
    void setOffline(bool offline);
    void clear();    // forgets the sound

    // Smoothing: the first section has two sets of kernels, and fades from one to the other (KernelSwap)
    short curve() const { return swap.curve; }    // of the fades; below 0 kernels change at once
    short heard() const { return swap.set; }      // the set that is heard, or fades in
    bool fades() const { return swap.left > 0; }
    // The program's responses are those of now; with a Pause, or in the first block, which has no time for
    // all of a long one.
    void settle(bool inBlock = false);
    bool opens() const { return openingFrames() > 0; }    // can that go on while it plays?
    bool mixesNext(long period) const;    // is it time to mix the next set? Then it knows the latest
    void changeKernels();                 // when that is ready, and both sets begin a new block of input
    long untilChange(long most) const;    // frames that can be played before any of this

    long piece() const { return pieceSamples; }      // that every engine can take at a time
    long loop() const { return loopSamples; }        // after which the output is fed back, before any delay
    long offset() const { return offsetSamples; }    // where the responses have their sync point
    // What that leaves for programs that look ahead
    long roomAhead() const { return std::max(processor.programRoom() - offsetSamples, 0L); }

    const std::vector<Section>& sections() const { return all; }    // the last one is the second of the first
    const CoreCnvl& first() const { return *all[0].engine; }
    short running() const { return runningSections; }
    short owner(short section, short stage) const;    // the one that the program keeps this stage in
    bool isHybrid() const { return hybrid; }
    bool canFade() const { return swap.possible; }    // though smoothing may be switched off
    bool isImmediate() const { return immediate; }
    bool needsWorker() const;
    bool fellBack() const;    // does an engine stand in for the one that was asked for?
    bool canRun(short engine) const { return first().ldble(engine, setup.zeroLatency); }

private:
    // The part of a program's responses that an engine takes. Lengths are in samples.
    struct Part {
        int block = 0;
        long directLength = 0, paddedLength = 0, blocksLength = 0;
        SyncRange sync;
    };

    void countSections();
    short engineFor(short section, short asked) const;
    bool engage(Section& section, short engine, short part, int kernelSet, SyncRange sync);
    int plan(Section& section, short engine, const Part& part);    // the samples a call; 0: it can't run
    enum MixedSet : bool { heardSet, otherSet };
    void hear(short set, MixedSet mixed);
    void restKernels();
    long openingFrames() const;
    void release(Section& section);
    bool linkAll();
    bool link(Section& section, ChainLink how, CoreSptr<void>& bank, long bankSize);

    CorePrcs& processor;
    ProcessorSetup& setup;
    CoreCubr gpu;
    std::vector<Section> all;
    KernelSwap swap;
    StereoBuffer faded, answer;    // what a kernel hears while it fades, and what it plays

    short runningSections = 0;
    bool hybrid = false, mono = false, immediate = false;
    long pieceSamples = 1, loopSamples = 1, offsetSamples = 0;
};
