#pragma once

#include "CorePrcs.h"

// Plays sound through the program: reads samples from the input ring, and writes the result into the output
// ring. Between two updates of the program, the sound goes this way:
//
//     earlier output (feedback) → blenders and clipper of the input → the responses
//     → gains, the dry sound, blenders, clipper and delay of the output → followers and meters
//
// This runs on the audio thread, or on the worker thread while the host already sends the next blocks. So the
// values that belong to certain blocks, such as the tempo, are passed along in a HandOver.
class CorePrcs::Processing {
public:
    struct HandOver {
        long begin = 0;    // position of the first frame in the rings
        long frames = 0;
        long arrived = 0;    // frames received since the last call of run or workAhead
        ProgramGains gains;
        UpdatePeriods periods;
        bool sideChain = false;
        bool fading = false;     // whether a crossfade with the bypass is under way
        bool offline = false;    // whether the host reports an offline render
        double tempo = 0;
    };

    explicit Processing(CorePrcs& processor);    // `processor.program` must exist already

    // For the audio thread; the worker thread also calls run

    void take(const HandOver& next);    // sets what the next call of run processes
    void run();                         // processes the samples that `take` has set
    // Does some work for the next run early. This run has `waiting` frames so far; `arrived` frames are new.
    void workAhead(long arrived, long waiting);

    // The caller must hold a Pause, or be processing the program's first block

    void restart();                            // clears feedback and levels; call settle and lookAhead next
    void settle(const ProgramGains& gains);    // sets all gains at once, without a glide
    long lookAhead();                          // stores and returns the program's look-ahead, in samples
    void updateSoon() { course.left = {0, 0, 0}; }    // makes the next run begin with an update
    void passTime(long frames, double tempo);         // advances the program's time, without sound

    // Requests extra mixes of the responses; MIXRATECYCLES sets how many. Any thread may call this.
    void mix() { mixCyclesLeft = setup.mixRateCycles; }

private:
    void update();
    void updateInputs();
    long untilUpdate(long at, long end) const;
    long blenderGlide() const;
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

    // State of the sound that plays; restart resets it
    struct Course {
        UpdatePeriods left{0, 0, 0};    // samples until the next update of each kind

        ProgramGains levels;    // output gains; `take` can keep the old ones for the first part of a run
        ControlGain outputPad, outputControl;
        ControlGain lateTrim, lateOutputTrim, dryTrim;
        ChannelGains responseTrims, blockGains;    // blockGains: for programs that don't convolve
        ControlGain feedbackGain, dryGain, wetGain;
        bool feedbackHeld = false;    // whether the feedback fades out, as the output was above 1
        double feedbackShare = 1;     // share of the output that is fed back; falls while `feedbackHeld`
        long lookAhead = 0;           // how far the followers are ahead of the sound, in samples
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
    StereoBuffer work;        // scratch memory
};
