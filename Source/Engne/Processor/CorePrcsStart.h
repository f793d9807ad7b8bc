#pragma once

#include "CorePrcs.h"

// Lets a program begin, and begin anew. The program's controls stay where they are.
//
// What does the program forget?
//
//     beginAnew    the sound that it has processed, with all echoes. Dry sound that hasn't left yet stays; if
//                  that is silent, the program's oscillators begin anew, too. A Detour ends with beginAnew,
//                  unless the sound stays on the way past the program
//     restart      also the dry sound that hasn't left yet
//     clean        also what the program's detectors have measured over a long time
//
// When does the program begin? A program that was loaded in silence stands at its start until its host plays,
// or sound comes in. Until then, no time passes for the program, and changed settings still apply from its
// first sample on. The program goes back to its start when its host has stopped and the last echo is over
// (isOver).
//
// What may be changed? What beginAnew forgets, as long as no block sees it half done. So callers of beginAnew
// keep blocks away with a Detour, or with a Pause if that is short enough, or are themselves processing the
// first block.
class CorePrcs::Start {
public:
    explicit Start(CorePrcs& processor) : processor(processor) {}

    // After beginAnew, the caller leads the sound to the program (Bypass::leadThrough). For `inBlock`, see
    // Convolution::settle.
    void beginAnew(bool inBlock = false);
    void restart(Pause pause);
    void clean();

    // Called when the sound has changed to the way through the program. In silence, the program then stands
    // at its start.
    void stand(bool isSilent);
    bool stands() const { return waits; }            // returns whether the program stands at its start
    bool isLive() const { return pace.isLive(); }    // returns whether the host plays in real time

    // For CorePrcs::updgu, which is called all the time, and holds a Pause

    bool blocksCame();     // returns whether a block has come since the last call
    bool isDue() const;    // returns whether the program has to begin anew

    // For the audio thread. While the program stands at its start, wait plays the silence at the beginning of
    // a block, and returns how many frames that was.
    long wait(const HostBlock& block);
    void hear(const HostBlock& block);    // lets a program that stands at its start begin with this block
    void countSilence(const HostBlock& block, bool heard);    // counts the silent frames for isOver

private:
    void hearPast();
    void beginQuickly();       // begins anew within a block's time; most of a long response is mixed later
    bool takesLong() const;    // returns whether a block can't wait for beginQuickly
    void leave();
    bool isOver() const;

    CorePrcs& processor;
    std::atomic<bool> waits = false;    // the program stands at its start
    HostPace pace;                      // pace of the host's blocks until the program begins
    std::atomic<bool> blockCame = false;
    double lastBlock = 0;    // isOver counts the time without blocks from here; seconds of the steady clock
    // Silent frames in a row since the host has stopped; −1 until the host plays for the first time
    std::atomic<long> silence = -1;
};
