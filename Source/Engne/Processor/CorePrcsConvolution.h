#pragma once

#include "CoreCubr.h"
#include "CoreKrx7.h"
#include "CorePrcs.h"
#include "KernelSwap.h"

// The engines that convolve with the program's responses: one for each section (H1 takes the input, H2 its
// square, and so on), and a second one for the first section. This second engine plays the end of a hybrid
// response, which two engines share, or it plays the second of the two responses between which smoothing
// fades.
//
// Which engine plays a response? The one that the setup names, unless the program or the response needs
// another one: engineFor decides.
//
// What may be changed? The engines decide how many samples are processed at a time (a piece). The rings are
// only lined up with a new length of pieces when blocks come back to the program (Bypass::leadThrough). So
// every operation that chooses engines takes a Detour, which keeps blocks away until then. Other changes need
// a Pause.
class CorePrcs::Convolution {
public:
    struct Section {
        std::unique_ptr<CoreKrx7> tailFade;
        std::unique_ptr<CoreCnvl> engine;
        short choice = -1;    // number of the chosen engine, which a stand-in can replace; -1: none
        Stereo response;      // response for the engine; the program mixes it
    };

    explicit Convolution(CorePrcs& processor) : processor(processor), setup(processor.setup) {}
    void build();                    // creates as many sections as the setup allows
    void end(const Pause& pause);    // releases all engines; no block may come after that

    // Choosing the engines

    void release(const Detour& detour);    // releases all engines, before the program is unloaded
    void take(const Detour& detour);       // takes over the modes of a new program; call choose next
    // Chooses and plans the engines of all sections: `engine` where it suits. Returns false if that failed.
    bool choose(const Detour& detour, short engine);
    short fastest(const Detour& detour);      // returns the fastest direct engine; call choose next
    void adjustLoop(const Detour& detour);    // fits the feedback to a new sample rate, as choose does

    // Changes that keep the engines

    void setImmediate(const Pause& pause, bool on);    // sets whether new responses take over at once
    void fitFades(const Pause& pause);    // fits the fades to the sample rate and the time between updates

    // For the thread that processes the sound

    void play(Stereo in, Stereo out, Stereo work, long count);    // convolves `count` samples
    void ahead(int frames);           // works ahead on a piece, of which `frames` samples have come
    void setOffline(bool offline);    // tells the engines whether the host renders
    void clear();                     // forgets the sound

    // Smoothing: the first section has two sets of kernels, each with a response of its own, and fades from
    // one set to the other when the response changes (KernelSwap).

    short curve() const { return swap.curve; }    // shape of the fades; below 0, responses change at once
    short heard() const { return swap.set; }      // the set that is heard, or fades in
    bool fades() const { return swap.left > 0; }
    // Mixes the responses for the present controls and sources. Callers hold a Pause, or process a program's
    // first block. With `inBlock`, a block waits, so the end of a long response can be mixed later.
    void settle(bool inBlock = false);
    // Returns whether a long response can begin to play before all of it is mixed.
    bool opens() const { return openingFrames() > 0; }
    // Returns whether the first section's next response may be mixed now. Smoothing waits as long as
    // possible, to follow the latest controls. `period` is the time between program updates, in samples.
    bool mixesNext(long period) const;
    void changeKernels();    // begins a fade to the other set if that is mixed, and both sets begin a block
    // Returns how many samples, `most` at most, can be played at once: with smoothing, until a fade or a
    // block of the convolution ends.
    long untilChange(long most) const;

    long piece() const { return pieceSamples; }      // length of a piece, in samples
    long loop() const { return loopSamples; }        // samples until the output can be fed back
    long offset() const { return offsetSamples; }    // position at which the responses are aligned
    // Returns how many samples programs can look ahead: the room in the latency, less the responses' offset.
    long roomAhead() const { return std::max(processor.programRoom() - offsetSamples, 0L); }

    // Returns all sections, and behind them the second engine of the first section.
    const std::vector<Section>& sections() const { return all; }
    const CoreCnvl& first() const { return *all[0].engine; }
    short running() const { return runningSections; }    // returns how many sections run
    short owner(short section, short stage) const;    // returns the program's section that holds this stage
    bool isHybrid() const { return hybrid; }          // returns whether two engines share the first response
    bool canFade() const { return swap.possible; }    // returns whether there is a second set of kernels
    bool isImmediate() const { return immediate; }
    bool needsWorker() const;    // returns whether an engine runs on the GPU
    bool fellBack() const;       // returns whether a stand-in replaces an engine that can't run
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
    // Plans an engine for a section. Returns the shortest piece that suits the engine, in samples; 0 on
    // failure.
    int plan(Section& section, short engine, const Part& part);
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
    StereoBuffer faded, answer;    // input of a kernel while it fades, and the kernel's output

    short runningSections = 0;
    bool hybrid = false, mono = false, immediate = false;
    long pieceSamples = 1, loopSamples = 1, offsetSamples = 0;
};
