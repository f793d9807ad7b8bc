#pragma once

#include "CorePrcs.h"

// How a program begins, and begins anew. Its controls stay where they are.
//
// What does it forget?
//
//     beginAnew    what it has made of the sound so far. It goes on with the dry sound that is on its way; if
//                  there is none, it begins as if no time had passed at all. Each Detour ends with that
//     restart      the sound that is on its way, too
//     clean        and also what its detectors have measured over a long time
//
// When does it begin? A program that is there in silence stands at its start. Until its host plays, or a
// sound comes in, no time passes for it, and what is set counts from the first sample on. It goes back there
// when its host has stopped and the last echo is over (isOver).
//
// What may be touched? All that beginAnew forgets. No block may see that half done: its caller keeps them
// away with a Detour, or with a Pause where that is short, or is the first block itself.
class CorePrcs::Start {
public:
    explicit Start(CorePrcs& processor) : processor(processor) {}

    // The caller leads the sound to the program then (Bypass::leadThrough).
    void beginAnew(bool inBlock = false);
    void restart(Pause pause);
    void clean();

    void stand(bool isSilent);    // the sound has come to the program: does that stand at its start?
    bool stands() const { return waits; }
    bool isLive() const { return pace.isLive(); }    // does somebody listen meanwhile?

    // For the controller, which asks again and again, with a Pause
    bool blocksCame();     // since the last time?
    bool isDue() const;    // has it to begin anew?

    // For blocks
    long wait(const HostBlock& block);    // at its start: answers how much of the block is over with that
    void hear(const HostBlock& block);    // the program does
    void countSilence(const HostBlock& block, bool heard);

private:
    void hearPast();
    void beginShortly();       // a long response is mixed on while it plays, or by CoreProg::settleOn
    bool takesLong() const;    // where that can't be
    void leave();
    bool isOver() const;

    CorePrcs& processor;
    std::atomic<bool> waits = false;    // it stands at its start
    HostPace pace;                      // of the blocks that came meanwhile
    std::atomic<bool> blockCame = false;
    double lastBlock = 0;    // when somebody has seen one, in seconds of the steady clock
    // Frames in which nothing came in or went out since the host has stopped. −1: it never says
    std::atomic<long> silence = -1;
};
