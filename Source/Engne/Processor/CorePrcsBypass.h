#pragma once

#include "BypassFade.h"
#include "BypassPath.h"
#include "CorePrcs.h"

// Leads the sound past the program or through it, and changes from one way to the other. Both ways keep their
// samples in rings with the same positions, so that the sound goes on without a gap.
//
// How does a program fade in? Every change to the way through the program ends in leadThrough. Three kinds of
// change would click, and each has a remedy:
//
//     silence → the program             the program's input fades in (ProgramRings::raise): a sudden
//                                       first sample would click again in every echo
//     the dry sound ↔ the program       a crossfade, which begins when the program sounds (BypassFade). Slow
//                                       ones take up to FADEOUTBYPASS to the program, or FADEINBYPASS back
//     what was heard → the dry sound    after a sudden change, their difference fades out (changeSoftly)
//
// What may be changed? Each remedy, by itself. Any thread may call the operations under "The switch". Those
// under "The moves" change both ways at once, so their callers hold a Pause. Blocks can go past the program
// even during a Pause, as `path` has a lock of its own.
class CorePrcs::Bypass {
public:
    explicit Bypass(CorePrcs& processor) : processor(processor) {}
    void build();
    // Sets the ring's least length and the delay, in samples, and fits the fades to the sample rate.
    void measure(long ringLength, long delay);

    // The switch. Its operations may wait for a slow fade, or for a program that loads.

    void switchOn(Speed speed, bool mute);
    void switchOff(Speed speed);            // has no effect while the program's own bypass is on
    void switchProgram(bool on);            // switches the program's own bypass, which is saved in its file
    void setOn(bool isOn) { on = isOn; }    // sets only what isOn returns
    bool isOn() const { return on; }
    bool isOfProgram() const;    // returns whether the program's own bypass is on; callers hold settingsLock

    // The present way of the sound. It can differ from the switch, as a Detour also leads the sound past the
    // program. isTaken returns whether the sound goes past the program.
    bool isTaken() const { return !fade.leadsToProgram(); }
    long fading() const { return fade.framesLeft(); }    // returns how many frames the crossfade still takes
    void leadBack(Speed speed);    // leads to the program, unless the program's own bypass is on

    // The moves: leadPast returns whether a slow fade has begun. Callers hold a Pause, but leadThrough and
    // clear need none while a program's first block is processed.
    bool leadPast(const Pause& pause, Speed speed, bool mute = false);
    void leadThrough(Speed speed);
    void clear();                          // forgets all sound that hasn't left yet
    void takeLevel(const Pause& pause);    // makes the dry sound as loud as the program's controls say
    void takeRate(const Pause& pause);     // fits the delays and the fades to a new sample rate

    // For the audio thread

    // Plays a block past the program. Returns false if the sound goes another way.
    bool play(const HostBlock& block);
    long crossfade(const HostBlock& block);    // plays the next part of a crossfade, and returns its length
    BypassPath path;    // the way past the program, which also records the input for the program

private:
    template <class Change>
    void changeSoftly(Change change);
    void goOnPast();       // lets `path` go on at the position of the program's rings
    void goOnThrough();    // lets the program's rings go on at the position of `path`
    bool canFadeSlowly() const;

    CorePrcs& processor;
    BypassFade fade;
    std::atomic<bool> on = true;
    CoreTevn passed;       // a block has gone past the program, without a crossfade
    CoreTevn fadeEnded;    // the crossfade has ended, or another change has replaced it
};
