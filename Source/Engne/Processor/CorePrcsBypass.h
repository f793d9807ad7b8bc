#pragma once

#include "BypassFade.h"
#include "BypassPath.h"
#include "CorePrcs.h"

// Switches between two sound paths. The bypass path plays the dry input, and the program path plays the
// program's output. Both paths keep their samples in ring buffers with the same positions, so that a switch
// leaves no gap.
//
// Every switch to the program path ends in leadThrough. Three kinds of switch would click, so each is
// smoothed:
//
//     silence → program            the program's input fades in (ProgramRings::raise): a sudden first
//                                  sample would click, and so would each of its echoes
//     dry sound ↔ program          a crossfade, which begins when the program sounds (BypassFade). Slow ones
//                                  take up to FADEOUTBYPASS to the program, or FADEINBYPASS back
//     sudden switch to dry sound   the difference between old and new sound fades out (changeSoftly)
//
// Any thread may call the operations under "The bypass switch". Callers of those under "Changing the path"
// must hold a Pause, as both paths change at once. Blocks can be bypassed even during a Pause, as `path` has
// a lock of its own.
class CorePrcs::Bypass {
public:
    explicit Bypass(CorePrcs& processor) : processor(processor), programPath(processor.programPath) {}
    void build();
    // Sets the minimum length of the ring buffers in `path`, and the delay of the dry sound, both in samples.
    // Adapts the fades to the sample rate.
    void measure(long ringLength, long delay);

    // The bypass switch. These operations may wait for the end of a slow fade, or of a program's load.

    void switchOn(Speed speed, bool mute);
    void switchOff(Speed speed);            // has no effect while the program's own bypass is on
    void switchProgram(bool on);            // switches the program's own bypass, which is saved in its file
    void setOn(bool isOn) { on = isOn; }    // sets only the switch, and not the sound path
    bool isOn() const { return on; }
    // Returns whether the program's own bypass is on. Callers must hold settingsLock.
    bool isOfProgram() const;

    // The present sound path. It can differ from the switch, as a Detour also bypasses the sound. isTaken
    // returns whether the sound is bypassed.
    bool isTaken() const { return !fade.leadsToProgram(); }
    long fading() const { return fade.framesLeft(); }    // returns how many frames the crossfade still takes
    void leadBack(Speed speed);    // ends the bypass, unless the program's own bypass is on

    // Changing the path: leadPast starts the bypass, and leadThrough ends it. Callers must hold a Pause.
    // While a program's first block is processed, leadThrough and `clear` need none.

    bool leadPast(const Pause& pause, Speed speed, bool mute = false);    // returns whether a slow fade began
    void leadThrough(Speed speed);
    void clear();                          // discards all sound that hasn't been played yet
    void takeLevel(const Pause& pause);    // applies the gains of the program's controls to the dry sound
    void takeRate(const Pause& pause);     // adapts the delays and the fades to a new sample rate

    // For the audio thread

    // Plays a block on the bypass path. Returns false if the program or a crossfade has to play it.
    bool play(const HostBlock& block);
    long crossfade(const HostBlock& block);    // plays the next part of a crossfade, and returns its length
    BypassPath path;    // the bypass path, which also records the input for the program

private:
    template <class Change>
    void changeSoftly(Change change);
    void goOnPast();       // makes the bypass path continue at the program path's position
    void goOnThrough();    // makes the program path continue at the bypass path's position
    bool canFadeSlowly() const;

    CorePrcs& processor;
    ProgramPath& programPath;
    BypassFade fade;
    std::atomic<bool> on = true;
    CoreTevn passed;       // set when a block was bypassed without a crossfade
    CoreTevn fadeEnded;    // set when a crossfade has ended, or was replaced by another change
};
