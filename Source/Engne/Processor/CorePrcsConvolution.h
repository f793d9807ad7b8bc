#pragma once

#include "CoreCubr.h"
#include "CoreKrx7.h"
#include "CorePrcs.h"
#include "KernelSwap.h"

// Convolves the sound. Each section of a program has a convolver: H1 convolves the input, H2 its square, and
// so on. The first section can also use a second convolver. If the section is hybrid, its second convolver
// plays the end of the response. With smoothing, the two convolvers take turns: each new response fades in on
// the other one.
//
// The setup names the algorithm to use. algorithmFor replaces it where the program or the response needs
// another one.
//
// The algorithms determine in what lengths (pieces) the sound is processed. Only Bypass::leadThrough adapts
// the ring buffers to a new length of pieces. So operations that choose algorithms need a Detour, which keeps
// blocks out of the program until leadThrough has run. Other changes need a Pause.
class CorePrcs::Convolution {
public:
    struct Section {
        std::unique_ptr<CoreKrx7> tailFade;
        std::unique_ptr<CoreCnvl> convolver;
        short choice = -1;    // number of the chosen algorithm, even if another one replaces it; -1: none
        Stereo response;      // response to convolve with, which the program mixes
    };

    explicit Convolution(CorePrcs& processor) : processor(processor), setup(processor.setup) {}
    void build();                    // creates as many sections as the setup allows
    void end(const Pause& pause);    // releases all kernels; no block may be processed afterwards

    // Choosing the algorithms

    void release(const Detour& detour);    // releases all kernels, before the program is unloaded
    void take(const Detour& detour);       // reads the settings of a new program; call `choose` next
    // Chooses and sets up an algorithm for each section: `algorithm`, or another one if the section needs
    // that. Returns false on failure.
    bool choose(const Detour& detour, short algorithm);
    short fastest(const Detour& detour);      // finds the fastest direct algorithm; call `choose` next
    void adjustLoop(const Detour& detour);    // adapts the feedback to the sample rate; `choose` does so, too

    // Changes that need no new kernels

    // Sets whether new responses are prepared at once, not on another thread.
    void setImmediate(const Pause& pause, bool on);
    void fitFades(const Pause& pause);    // adapts the fades to the sample rate and the update period

    // For the thread that processes the sound

    void play(Stereo in, Stereo out, Stereo work, long count);    // convolves `count` samples
    void ahead(int frames);           // does some work for the next `frames` samples before `play` gets them
    void setOffline(bool offline);    // tells the kernels whether this is an offline render
    void clear();                     // clears all sound, with its echoes

    // Smoothing: the first section has two kernels, each with its own response. When the response changes,
    // the input crossfades from one kernel to the other (KernelSwap).

    short curve() const { return swap.curve; }    // shape of the crossfades; below 0: no crossfades
    short heard() const { return swap.heard; }    // number of the kernel that plays or fades in
    bool fades() const { return swap.left > 0; }
    // Mixes the responses for the present controls and modulation sources. Callers must hold a Pause, or be
    // processing a program's first block. With `inBlock`, the end of a long response may be mixed later,
    // while the beginning already plays.
    void settle(bool inBlock = false);
    // Returns whether a long response can begin to play before all of it is mixed.
    bool opens() const { return openingFrames() > 0; }
    // Returns whether the next program update may mix a new response for the first section. `period` is the
    // number of samples between updates.
    bool mixesNext(long period) const;
    // At the beginning of a convolution block, starts a crossfade if the other kernel has a new response and
    // no crossfade is running.
    void changeKernels();
    // Returns how many samples can be convolved in one call, at most `most`. With smoothing, a call must not
    // extend beyond the end of a crossfade or of a convolution block.
    long untilChange(long most) const;

    long piece() const { return pieceSamples; }      // shortest input that suits all algorithms, in samples
    long loop() const { return loopSamples; }        // delay of the feedback, in samples
    long offset() const { return offsetSamples; }    // latency of the responses, in samples
    // Returns how many samples the program can look ahead: the latency that the setup reserves for it, minus
    // its responses' latency.
    long roomAhead() const { return std::max(processor.programRoom() - offsetSamples, 0L); }

    // Returns all sections. The last entry is for the second convolver of the first section.
    const std::vector<Section>& sections() const { return all; }
    const CoreCnvl& first() const { return *all[0].convolver; }
    short running() const { return runningSections; }
    // Returns the number of the section that has a stage: `section` itself, or for stage 1 of a hybrid first
    // section, the number of an additional section.
    short owner(short section, short stage) const;
    bool isHybrid() const { return hybrid; }    // returns whether two convolvers split the first response
    bool canFade() const { return swap.possible; }    // returns whether there is a second kernel
    bool isImmediate() const { return immediate; }
    bool needsWorker() const;    // returns whether an algorithm runs on the GPU
    bool fellBack() const;       // returns whether another algorithm replaces one that can't run
    bool canRun(short algorithm) const { return first().ldble(algorithm, setup.zeroLatency); }
    // Returns the block length that algorithms without latency are set up for if the host's blocks have
    // `hostFrames` samples.
    long blockFor(long hostFrames) const;

private:
    void countSections();
    short algorithmFor(short section, short asked) const;
    bool engage(Section& section, short number, short from, int set, SyncRange sync);
    // Sets up an algorithm for a section. Adds to `choice` what the setup says. Returns the shortest input
    // that suits the algorithm, in samples, or less than 1 on failure.
    int plan(Section& section, CoreCnvl::Choice choice);
    enum MixedSet : bool { heardSet, otherSet };
    void hear(short kernel, MixedSet mixed);
    void restKernels();
    long openingFrames() const;
    void release(Section& section);
    bool formGroups();
    bool join(Section& section, GroupRole role, CoreSptr<void>& groupSum, long size);

    CorePrcs& processor;
    ProcessorSetup& setup;
    CoreCubr gpu;
    std::vector<Section> all;
    KernelSwap swap;
    StereoBuffer faded, answer;    // scratch memory of `play`: a kernel's faded input, and its output

    short runningSections = 0;
    bool hybrid = false, mono = false, immediate = false;
    long pieceSamples = 1, loopSamples = 1, offsetSamples = 0;
};
