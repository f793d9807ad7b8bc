#pragma once

#include "CorePrcs.h"

// The way through the program: takes samples from the input ring, and puts the result into the output ring.
// Between two updates of the program, the sound goes through these stages:
//
//     earlier output (feedback) → blenders and clipper of the input → the responses
//     → gains, the dry sound, blenders, clipper and delay of the output → what followers and meters hear
//
// This runs on the audio thread, or on the worker thread while the next blocks come in. So whatever belongs
// to certain blocks is handed over with them (HandOver).
class CorePrcs::Processing {
public:
    struct HandOver {
        long begin = 0;    // position of the first frame in the rings
        long frames = 0;
        long arrived = 0;    // frames that have come in since the last call of run or workAhead
        ProgramGains gains;
        UpdatePeriods periods;
        bool sideChain = false;
        bool fading = false;     // a crossfade with the bypass goes on
        bool offline = false;    // the host calls this an offline render
        double tempo = 0;
    };

    explicit Processing(CorePrcs& processor);    // the program must exist already

    // For the audio thread and its worker

    void take(const HandOver& next);               // takes over what the next run processes
    void run();                                    // processes the samples of the last take
    void workAhead(long arrived, long waiting);    // works ahead on a piece that has `waiting` frames so far

    // Callers hold a Pause, or process a program's first block

    void restart();                            // clears feedback and levels; call settle and lookAhead next
    void settle(const ProgramGains& gains);    // sets all levels without a glide
    long lookAhead();    // takes over the program's look-ahead, and returns it in samples
    void updateSoon() { course.left = {0, 0, 0}; }    // lets the next run begin with an update
    void passTime(long frames, double tempo);         // lets time pass for the program, without sound

    // Requests as many extra mixes of the responses as MIXRATECYCLES says. Any thread may call this.
    void mix() { mixCyclesLeft = setup.mixRateCycles; }

private:
    void update();
    void updateInputs();
    long untilUpdate(long at, long end) const;
    // Returns the gain of the processed sound, which can depend on the gain of the dry sound.
    double wet() const { return road.dry ? program.getrc() : 1; }
    bool mixes() const { return setup.mixRate > 0 && mixCyclesLeft > 0; }

    void addFeedback(long at, long count);
    void shapeInput(long at, long count);
    void convolve(long at, long count);
    void shapeOutput(long at, long count);
    void addDry(long at, long count, ControlGain control);
    void protect(Stereo out, long count);
    void keepFeedback(long at, long count);
    void listen(long at, long count);

    // State that is kept from piece to piece, until restart
    struct Course {
        UpdatePeriods left{0, 0, 0};    // samples to the next updates

        ProgramGains levels;    // gains of the output; they follow a falling `lateTrim` one piece late
        ControlGain outputPad, outputControl;
        ControlGain lateTrim, lateOutputTrim, dryTrim;
        ChannelGains responseTrims, blockGains;    // blockGains: for a program that doesn't convolve
        ControlGain feedbackGain, dryGain, wetGain;
        bool feedbackHeld = false;    // the feedback fades, as the output was too loud
        double feedbackShare = 1;     // part of the output that is fed back; falls while `feedbackHeld`
        long lookAhead = 0;           // samples that the program's followers hear ahead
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
    StereoRing feedback;      // latest output, to be fed back
    StereoBuffer response;    // output of the convolution
    StereoBuffer work;        // scratch memory for the operations above
};
