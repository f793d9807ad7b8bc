#pragma once

#include "CoreArrd.h"
#include "CoreArry.h"
#include "CoreFsys.h"
#include "CoreList.h"
#include "CoreRcsv.h"
#include "CoreWave.h"

#include <array>
#include <span>
#include <vector>

class CoreEnvf;
struct MeasuredStep;

// Makes models of dynamics devices. To measure a device, play a test signal (a row of tones at falling
// levels) through it, and record the output. This class finds out from the recording how long the device
// takes to follow each level, and writes a model: a document that names a file for each time. The model can
// then be compared with the recording, and fitted to it.
//
// CoreEnvu also reads single responses into memory, which is how programs get their measured curves.
//
// Operations report what they find and do: they add lines to the caller's `text` or `log`.
class CoreEnvu {
public:
    static constexpr const char* sCwriteformat = "(%.2f dB)";    // format of a level in names and reports

    enum Tone { square, whiteNoise, sine, constant };    // any other value means silence

    // The test signal: a row of steps. Each step is a pause, a burst of the tone, and another pause. A level
    // has one step, or one for each of `holdtimes`.
    struct CoreEnlc {
        int tonetype = square;
        int rate = 0;
        int period = 0;           // period of the tone, in microseconds
        double tonelength = 0;    // length of a burst, in seconds
        double pause = 0;         // seconds of silence at both ends of each step
        int levels = 0;
        double levelstep = 0;       // decibels by which each level is lower than the level before
        double startlevel = 0;      // the first level, in decibels
        bool tonedouble = false;    // the signal's file gets 64-bit samples
        bool release = false;       // a second burst follows; the change to its level is measured
        double secondlength = 0;    // length of the second burst, in seconds
        double secondoffset = 0;    // decibels, added to `levelOf` for the second burst
        // Measures the whole course of each transition, and plays each level of a release with each hold
        // time. The tone should have 4 kHz or more, as it is measured behind a filter that hardly lets 1 kHz
        // pass.
        bool holdseries = false;
        CoreArry<double> holdtimes;    // seconds of the first burst; the second burst fills the step
        bool kscale = false;           // measured times are divided by 1000

        double levelOf(int step) const { return startlevel - step * levelstep; }    // returns decibels
        int samples(double seconds) const;
        int stepSamples() const;
        int windows(double seconds) const;    // returns a duration in periods of the tone

        // The range of samples in which a step is measured: its only burst, or its second one.
        struct Burst {
            int begin, end;
        };
        std::vector<Burst> bursts() const;
    };

    // How a model is built from the recording.
    struct CoreDclc {
        bool datadouble = false;    // recorded curves are saved with 64-bit samples
        int exptype = 0;            // type of the follower that plays the model
        bool weighttime = false;    // elements are placed by time, not by level
        bool splitmode = false;     // each segment keeps its own time; otherwise the step has one
        int segments = 0;           // number of segments into which a transition is cut
        bool perhold = false;       // with `splitmode`: models for several hold times, not only the last one
        // Indices of the first and last hold time in use, if `perhold` is set. If either index is 0, only the
        // last hold time counts.
        int firsthold = 0, lasthold = 0;

        // XML texts: what model documents begin with, and what is added to elements that name other models.
        enum Template { summary = 1, releaseElement, element, stepModel, levelModel, templateCount };
        CoreArry<CoreAnsx> templates;
    };

    // A point of a curve, sorted by its key.
    struct SORTEDLOC {
        CoreAnsx key;
        double x = 0, y = 0;
        CoreAnsx source;    // file that the point came from
    };

    // A segment of a response between two levels, with the attack or release time at which a follower takes
    // equally long.
    struct SPLITLOC {
        bool valid = false;          // the fit is near enough, and the segment long enough
        int istart = 0, iend = 0;    // range of the response's values
        int ulength = 0;             // length in microseconds
        int utime = 0;               // the follower's attack or release time, in microseconds
        double ystart = 0;
        double yend = 0;        // level where the segment should end; after a fit, where the follower ended
        double duration = 0;    // length in seconds
        double tstart = 0, tend = 0;    // seconds from the response's start
        double target = 0;              // level where the segment should end
    };

    // What a fit of several models needs, collected while they are built.
    struct CoreUmtc {
        struct Paths {
            CoreAnsx model, measurement;
        };
        std::array<CoreArrd<Paths>, 2> pairs;    // [0]: attacks, [1]: releases
        CoreEnlc settings;
        CoreDclc modelsettings;
    };

    // A recording, and the model to build from it.
    struct Measurement {
        CoreAnsx measurement;                 // the recording: a wave file
        CoreAnsx modelFile;                   // the model's folder gets this name without its extension
        CoreAnsx modelTemplate;               // XML that completes the model's document
        CoreSptr<DataCollector> collector;    // receives files with times and curves; may be null
        // Doesn't save the models of a hold series. The collector only receives the times of segments.
        bool dryRun = false;
        // In a hold series, a release is skipped if `modelIndex` isn't in this range.
        int firstModel = 0;
        int lastModel = 0;
        int modelIndex = 0;
        // Level for each gain of the device; without a table, the output's level counts.
        CoreList<SORTEDLOC>* table{};
        double keyOffset = 0;    // offset of the table's keys: see CoreButl::order
        CoreUmtc* match{};       // receives what a later fit needs; may be null
    };

    // The files and settings for the comparison of a model with its recording.
    struct Comparison {
        int levelref = 0;                          // has no effect: only differences from this level count
        int leveldrop = 0;                         // decibels, taken off the level that chooses the gain
        CoreAnsx vcadoc, attackdoc, releasedoc;    // model documents: gains, attack and release times
        CoreAnsx measuredwav;                      // recording
        CoreAnsx alignedwav, simulatedwav, fittedwav;    // output files
        bool plainattack = false;    // changes the setup to attacks, without a hold series

        // Settings that only a fit uses

        bool keepdocs = false;       // doesn't write the fitted times into the model documents
        double hinttolerance = 0;    // a search may end this many decibels from the best level
        // Times at which steps begin and the last one ends, in seconds; may be null.
        CoreArry<double>*releasemarks{}, *attackmarks{};
        bool attacksearch = false, releasesearch = false;    // search for places that show the steps better

        bool simulate = true;    // whether umsmt plays the model, or only aligns the recording
    };

    CoreEnvu(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> archive);

    // Responses: a wave file, or sample values as text (".CSV")

    long open_(const CoreAnsx& path);    // reads a file; returns the number of samples, 0 if it can't be read
    // Returns the samples as a single channel: of a stereo file, the second one. They stay valid after close.
    CoreSptr<CoreWave> getim() const { return response; }
    void close() { response.reset(); }

    // Test signals

    // Makes the test signal: by ctnpd for a release with `holdseries`, otherwise by ctone.
    static void ctnmn(CoreArry<double>& signal, const CoreEnlc& tone);
    // Makes a step for each level.
    static void ctone(CoreArry<double>& signal, const CoreEnlc& tone);
    // Makes a step for each combination of a level and a hold time.
    static void ctnpd(CoreArry<double>& signal, const CoreEnlc& tone);
    // Writes the test signal as a stereo file into the data folder.
    bool ctnmn(const CoreAnsx& name, const CoreEnlc& tone) const;
    static void ctone(std::span<double> burst, const CoreEnlc& tone, double amplitude);    // fills one burst
    // Returns where a tone begins in a recording or its envelope, or the end of the data if there is no tone.
    static int tstrt(std::span<const double> data, int from);
    // Returns where the data first lies more than `threshold` below its highest value so far, or above its
    // lowest value if `rising`. Returns the data's size if there is no such place.
    static int tlocl(std::span<const double> data, int from, bool rising, double threshold);

    // Builds a model, at the recording's own sample rate. Throws a text if the model can't be built or saved.
    void bldmn(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    // Returns a table's value at x: interpolated between its points. Outside of the table, the value of the
    // nearest point counts.
    static double decmp(const CoreList<SORTEDLOC>& table, double x, double keyOffset);

    // How posts plays a model, and when it counts an attack or release as steady or ended.
    struct Settling {
        double steadyValue = 1e-6;    // time constant at full level; 0 keeps the model's own
        double endLevel = 1e-5;       // distance from the final level at which the attack or release ends
        double steadyLevel = 0.01;    // distance from the final level that counts as steady
    };
    // Plays an attack or release with the times of a saved model. Reports how long that takes, and writes
    // the follower's level as a wave file, unless `output` is "0". `times` holds the values that the model
    // names, if they aren't in files beside the model.
    static void posts(const CoreSptr<CorePool>& pool, const CoreAnsx& model, const CoreAnsx& output,
                      const CoreEnlc& enlc, const CoreDclc& dclc, const Settling& how, CoreAnsx& text,
                      CoreSptr<CoreFsys> times = {});

    // How a response is split into segments. The first one covers the margin where the response starts; the
    // others have equal heights.
    struct Splitting {
        int segments = 0;
        double bottomMargin = 0, topMargin = 0;    // distances of the lowest level from 0, the highest from 1
        int exptype = 0;                           // type of the follower
        bool falling = false;                      // the response falls from 1, so release times are fitted
        double maximumError = 0;                   // a segment with a larger error joins the next one
        int minimumTicks = 0;                      // a segment with fewer values also joins the next one
        double tolerance = 1e-7;                   // error at which the search for a time ends
        int iterationLimit = 5000;                 // number of trials after which the search gives up
        // Level at which the response starts. Below 0, the default counts: 1 for a falling response,
        // otherwise 0.
        double startLevel = -1;
    };
    // Splits a response, and finds the follower's time for each segment.
    static void split(const CoreSptr<CorePool>& pool, std::span<const double> values, int rate,
                      double microsecondsPerValue, const Splitting& how, CoreArry<SPLITLOC>& segments,
                      CoreAnsx& text);
    void split(const CoreAnsx& path, int microsecondsPerValue, const Splitting& how,
               CoreArry<SPLITLOC>& segments, CoreAnsx& text) const;    // splits a wave file's first channel
    // Finds the times for segments whose durations and levels are given.
    static void split(const CoreSptr<CorePool>& pool, CoreArry<SPLITLOC>& elements, const CoreEnlc& setup,
                      const CoreDclc& detector, CoreAnsx& log);

    // Simulation of a follower with an attack time, or with a release time if `falling`. Times are in
    // microseconds.

    // Continues from the follower's present state, and returns the level after `duration`.
    static double bisnc(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // Starts an attack or release, and returns the level after `duration`.
    static double bisn3(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // Returns how many seconds an attack or release takes to reach a level, or to come to rest before it.
    static double bisn2(int rate, int time, double level, bool falling, CoreEnvf& follower);

    // Scales values from the range 0 to 1 to the range `low` to `high`.
    static void crop_(CoreArry<double>& values, double low, double high);

    // Plays fitted segments with a follower for `count` samples, and writes the follower's level as a wave
    // file with a value for each `step` microseconds (0: each period of the tone). Returns false if the file
    // can't be written. rcnst begins each segment at its time, rcnsv at its level.
    static bool rcnst(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);
    static bool rcnsv(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);

    // umtch and umsmt compare a model with its recording; umtch also fits the model's times. If they fail,
    // they return false, and the log says why. The setup receives the recording's sample rate.
    static bool umtch(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);
    static bool umsmt(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);
    // Removes frequencies far below the tone.
    static void debgf(const CoreEnlc& setup, CoreArry<double>& samples);

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> archive;

private:
    // The first overload builds a model from a whole recording. The second one measures a step of the
    // recording, and returns the step's time, or 0 if the tone is too short.
    void build(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double build(std::span<const double> step, const CoreAnsx& name, const Measurement& measured,
                 const CoreEnlc& enlc, const CoreDclc& dclc) const;
    // blddp does the same for a hold series, and can give each step a model of its own.
    void blddp(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double blddp(const MeasuredStep& step, const Measurement& measured, const CoreEnlc& enlc,
                 const CoreDclc& dclc, CoreAnsx& modelName, CoreAnsx& text) const;

    CoreSptr<CoreWave> response;    // null before open_ and after close
};
