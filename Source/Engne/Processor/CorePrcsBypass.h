#pragma once

#include "BypassFade.h"
#include "BypassPath.h"
#include "CorePrcs.h"

// The two ways of the sound, past the program and through it, and how it moves from one to the other. Both
// keep their samples in rings with the same clock, so that it goes on without a gap.
//
// How does a program fade in? Whatever leads the sound to it ends in leadThrough. Three seams would click,
// and each has its own remedy, which can be changed by itself:
//
//     silence → the program             it hears its first sound rise (ProgramRings::raise): every echo of a
//                                       step would be one, too
//     the dry sound ↔ the program       a crossfade, which begins when the program sounds (BypassFade). The
//                                       setup has its times: FADEOUTBYPASS to the program, FADEINBYPASS back
//     what was heard → the dry sound    after a sudden change, their difference fades out (changeSoftly)
//
// What may be touched? Each remedy. And any thread may use the switch. The moves themselves change both ways
// at once, so they take a Pause. Blocks go past the program also during that: `path` has a lock of its own.
class CorePrcs::Bypass {
public:
    explicit Bypass(CorePrcs& processor) : processor(processor) {}
    void build();
    void measure(long ringLength, long delay);    // in samples; the fades, too, at the rate of now

    // The switch. Who uses it may have to wait for a slow fade, or for a program that loads.
    void switchOn(Speed speed, bool mute);
    void switchOff(Speed speed);            // unless the program is bypassed itself
    void switchProgram(bool on);            // the same as the user does it: the program keeps that
    void setOn(bool isOn) { on = isOn; }    // only what it says
    bool isOn() const { return on; }
    bool isOfProgram() const;    // the caller holds the settings

    // The way, whatever the switch says: a Detour leads past the program, too
    bool isTaken() const { return !fade.leadsToProgram(); }
    long fading() const { return fade.framesLeft(); }    // for so many frames more
    void leadBack(Speed speed);                          // unless the program is bypassed itself

    // The moves. Two of them also serve the block that begins a program, which has no Pause.
    bool leadPast(const Pause& pause, Speed speed, bool mute = false);    // does somebody have to wait?
    void leadThrough(Speed speed);
    void clear();                          // nothing is on its way any more
    void takeLevel(const Pause& pause);    // the dry sound is as loud as the program's controls say
    void takeRate(const Pause& pause);     // both ways get as long as the new one has them

    // For blocks
    bool play(const HostBlock& block);         // past the program; false when that isn't the way
    long crossfade(const HostBlock& block);    // answers how many frames it has done
    BypassPath path;                           // hears all that comes in

private:
    template <class Change>
    void changeSoftly(Change change);
    void goOnPast();    // the sound that is on its way
    void goOnThrough();
    bool canFadeSlowly() const;

    CorePrcs& processor;
    BypassFade fade;
    std::atomic<bool> on = true;
    CoreTevn passed;       // a block has gone past the program alone
    CoreTevn fadeEnded;    // or another one has begun
};
