#pragma once

#include "CorePrcs.h"

// The way through the program. What came in goes from the input ring into the output ring, from update to
// update of the program, and between them stage by stage:
//
//     the output of a while ago (feedback) → blenders and clipper of the input → the responses
//     → gains, the dry sound, blenders, clipper and delay of the output → what followers and meters hear
//
// Who runs it has the processing lock: the audio thread, or the worker while the next blocks come in already.
// So what it has to know of its own blocks is handed over with them. All else is for who holds a Pause.
class CorePrcs::Processing {
public:
    struct HandOver {
        long begin = 0;    // in the rings
        long frames = 0;
        long arrived = 0;    // frames since the last time that somebody worked
        ProgramGains gains;
        UpdatePeriods periods;
        bool sideChain = false;
        bool fading = false;    // from or into the bypass
        bool offline = false;
        double tempo = 0;
    };

    explicit Processing(CorePrcs& processor);    // its program is there

    // For blocks
    void take(const HandOver& next);
    void run();                                    // processes what it has taken
    void workAhead(long arrived, long waiting);    // on a piece of which so many frames are there already

    // With a Pause
    void restart();                            // from silence; settle and lookAhead come next
    void settle(const ProgramGains& gains);    // all levels are where they belong, and none glides there
    long lookAhead();                          // the program's followers hear so far ahead from now on
    void updateSoon() { course.left = {0, 0, 0}; }
    void passTime(long frames, double tempo);    // for the program, without sound

    void mix() { mixCyclesLeft = setup.mixRateCycles; }    // several times in a row; for any thread

private:
    void update();
    void updateInputs();
    long untilUpdate(long at, long end) const;
    double wet() const { return road.dry ? program.getrc() : 1; }    // what the dry sound leaves of it
    bool mixes() const { return setup.mixRate > 0 && mixCyclesLeft > 0; }

    void addFeedback(long at, long count);
    void shapeInput(long at, long count);
    void convolve(long at, long count);
    void shapeOutput(long at, long count);
    void addDry(long at, long count, ControlGain control);
    void protect(Stereo out, long count);
    void keepFeedback(long at, long count);
    void listen(long at, long count);

    // What it remembers from piece to piece. Whatever begins anew begins with none of it.
    struct Course {
        UpdatePeriods left{0, 0, 0};    // samples to the next updates

        ProgramGains levels;    // of the output: behind a late trim they wait for a piece
        ControlGain outputPad, outputControl;
        ControlGain lateTrim, lateOutputTrim, dryTrim;
        ChannelGains responseTrims, blockGains;    // the latter of an A block
        ControlGain feedbackGain, dryGain, wetGain;
        bool feedbackHeld = false;    // because the output was too loud
        double feedbackShare = 1;     // of the output: it fades while that is held
        long lookAhead = 0;           // of what the program's followers hear
        double lastOutput = 0;
        bool clipping = false;
    };

    CorePrcs& processor;
    const ProcessorSetup& setup;
    CoreProg& program;
    const ProgramRoad& road;
    const ProgramRings& rings;
    Convolution& convolution;

    HandOver handOver;
    Course course;
    std::atomic<long> mixCyclesLeft = 0;
    StereoRing feedback;      // what was put out last
    StereoBuffer response;    // what the program puts out
    StereoBuffer work;        // for the stage that runs
};
