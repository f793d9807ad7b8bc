#pragma once

#include "CorePrcs.h"

// Starts the program, and restarts it. The program's controls keep their positions.
//
// What does the program forget?
//
//     beginAnew          the sound that it has processed, with all echoes. Input that hasn't been played yet
//                        is kept; if that is silent, LFOs, envelopes and followers restart, too
//     restart            also the input that hasn't been played yet
//     CorePrcs::clean    also what the program's detectors have measured over a long time
//
// When does the program start? If it was loaded in silence, it waits at its start until the host plays or
// renders offline, or sound arrives. Until then, the program's time stands still, and changed settings still
// apply from its first sample on. The program returns to its start when the host has stopped and the last
// echo has ended, or when the host has sent no block for a while (isOver).
//
// Callers must hold a Pause or a Detour, or be the audio thread. Otherwise, the program could process a block
// while it is being restarted. No operation takes the locks of a Pause itself.
class CorePrcs::Start {
public:
    explicit Start(CorePrcs& processor) : processor(processor) {}

    // After beginAnew, the caller must direct the sound into the program (Bypass::leadThrough). A Detour ends
    // with both, unless the program stays bypassed. Set `inBlock` if a block may be waiting for this call. To
    // save time, the end of a long response can then be mixed later.
    void beginAnew(bool inBlock = false);
    void restart();    // also directs the sound into the program; a block may be waiting for this call
    bool takesLong() const;    // returns whether `restart` takes too long for a waiting block

    // Called when the sound is directed into the program. If `isSilent`, the program waits at its start.
    void stand(bool isSilent);
    bool stands() const { return waits; }            // returns whether the program waits at its start
    bool isLive() const { return pace.isLive(); }    // returns whether the host plays in real time

    // For CorePrcs::updgu

    bool blocksCame();     // returns whether the program has received a block since the last call
    bool isDue() const;    // returns whether the program has to be restarted

    // For the audio thread. While the program waits at its start, `wait` outputs silence for the silent
    // beginning of a block, and returns the number of these frames.
    long wait(const HostBlock& block);
    void hear(const HostBlock& block);    // ends the program's wait; called before a block is processed
    void countSilence(const HostBlock& block, bool heard);

private:
    void hearPast();
    void leave();
    bool isOver() const;

    CorePrcs& processor;
    std::atomic<bool> waits = false;    // whether the program waits at its start
    HostPace pace;                      // pace of the host's blocks while the program waits
    std::atomic<bool> blockCame = false;
    double lastBlock = 0;    // isOver measures the time without blocks from this moment, in seconds
    // Number of successive silent frames since the host has stopped; −1 until the host first plays
    std::atomic<long> silence = -1;
};
