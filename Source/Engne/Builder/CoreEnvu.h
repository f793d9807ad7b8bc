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

// Builds models of dynamics devices, such as compressors. To measure a device, play a test signal (a series
// of tones at different levels) through it, and record the output. This class measures in the recording how
// long the device takes to react at each level, and writes a model: a document that names a file for each
// time.
//
// Programs also use CoreEnvu to read measured curves into memory.
//
// Operations append a report to the caller's `text` or `log`.
class CoreEnvu {
public:
    static constexpr const char* sCwriteformat = "(%.2f dB)";    // format of a level in names and reports

    enum Tone { square, whiteNoise, sine, constant };    // any other value means silence

    // The test signal, a series of steps. Each step is a pause, one or two bursts of the tone, and another
    // pause. Each level has one step, or one for each of `holdtimes`.
    struct CoreEnlc {
        int tonetype = square;
        int rate = 0;
        int period = 0;           // period of the tone, in microseconds
        double tonelength = 0;    // length of a burst, in seconds
        double pause = 0;         // seconds of silence at both ends of each step
        int levels = 0;
        double levelstep = 0;       // decibels by which each level is lower than the level before
        double startlevel = 0;      // the first level, in decibels
        bool tonedouble = false;    // whether the signal is saved with 64-bit samples
        bool release = false;       // whether to measure a release: the change to a second burst
        double secondlength = 0;    // length of the second burst, in seconds
        double secondoffset = 0;    // level of the second burst minus `levelOf`, in decibels
        // Whether to measure the whole curve of each transition. A release is then played with each hold time
        // at each level. The tone should have 4 kHz or more, because low frequencies are filtered out before
        // the measurement.
        bool holdseries = false;
        // Lengths of the first burst, in seconds. The second burst lasts for the rest of `tonelength` +
        // `secondlength`.
        CoreArry<double> holdtimes;
        bool kscale = false;    // whether measured times are in units of 1000 seconds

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
        bool datadouble = false;    // whether measured curves are saved with 64-bit samples
        int exptype = 0;            // type of the follower that plays the model
        bool weighttime = false;    // whether the weight of an element is a time, not a level
        bool splitmode = false;     // whether each segment gets its own time; if false, all share one
        int segments = 0;           // number of segments into which a transition is divided
        bool perhold = false;       // with `splitmode`: whether several hold times get a model, not only one
        // With `perhold`: indices of the first and last hold time that are used. If either index is 0, only
        // the last of `holdtimes` is used.
        int firsthold = 0, lasthold = 0;

        // XML texts. `summary`, `stepModel` and `levelModel` are the beginnings of model documents. The
        // others are added to elements that refer to other models.
        enum Template { summary = 1, releaseElement, element, stepModel, levelModel, templateCount };
        CoreArry<CoreAnsx> templates;
    };

    // A point of a curve, sorted by its key.
    struct SORTEDLOC {
        CoreAnsx key;
        double x = 0, y = 0;
        CoreAnsx source;    // file that the point came from
    };

    // A segment of a response between two levels. A follower with the attack or release time `utime` takes
    // the same time to get from one level to the other.
    struct SPLITLOC {
        bool valid = false;          // whether the segment's time can be used
        int istart = 0, iend = 0;    // range of indices in the response
        int ulength = 0;             // length in microseconds
        int utime = 0;               // the follower's attack or release time, in microseconds
        double ystart = 0;
        double yend = 0;                // level at the end: the target or, after a fit, the follower's level
        double duration = 0;            // length in seconds
        double tstart = 0, tend = 0;    // seconds from the response's start
        double target = 0;              // level where the segment should end
    };

    // The files and settings for a later fit of models, collected while these are built.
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
        CoreAnsx modelFile;                   // name of the model's folder; an extension is removed
        CoreAnsx modelTemplate;               // XML that is merged into the model's document
        CoreSptr<DataCollector> collector;    // receives files with times and curves; may be null
        // Whether to build the models of a hold series without saving them. The collector then only receives
        // the times of segments.
        bool dryRun = false;
        // The release models of a hold series are only built if `modelIndex` (this recording's index in
        // `match`) is from `firstModel` to `lastModel`, or if `firstModel` is above `lastModel`.
        int firstModel = 0;
        int lastModel = 0;
        int modelIndex = 0;
        // For hold series: a table with a level for each gain of the device. If it is null or empty, the
        // levels of the recording are used.
        CoreList<SORTEDLOC>* table{};
        double keyOffset = 0;    // offset of the table's sort keys: see CoreButl::order
        CoreUmtc* match{};       // receives file names and settings for a later fit; may be null
    };

    // The files and settings for the comparison of a model with its recording.
    struct Comparison {
        int levelref = 0;                          // has no effect: it cancels out
        int leveldrop = 0;                         // decibels, subtracted from a level to look up its gain
        CoreAnsx vcadoc, attackdoc, releasedoc;    // model documents: gains, attack and release times
        CoreAnsx measuredwav;                      // recording
        CoreAnsx alignedwav, simulatedwav, fittedwav;    // output files
        bool plainattack = false;    // whether to set `release` and `holdseries` of the setup to false

        // Settings that only a fit uses

        bool keepdocs = false;       // whether a fit leaves the saved model unchanged
        double hinttolerance = 0;    // tolerance of `attacksearch` and `releasesearch`, in decibels
        // Start times of the steps, and the end time of the last step, in seconds. May be null.
        CoreArry<double>*releasemarks{}, *attackmarks{};
        bool attacksearch = false, releasesearch = false;    // turn on searches: see CoreDysm::hntm2

        bool simulate = true;    // whether umsmt plays the model; if false, it only aligns the recording
    };

    CoreEnvu(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> archive);

    // Responses: a wave file, or sample values as text (".CSV")

    long open_(const CoreAnsx& path);    // reads a file; returns the number of samples, 0 if it can't be read
    // Returns the samples of one channel: of a stereo file, the second one. They stay valid after close.
    CoreSptr<CoreWave> getim() const { return response; }
    void close() { response.reset(); }

    // Test signals

    // Generates the test signal. Calls ctnpd for a release with `holdseries`, otherwise ctone.
    static void ctnmn(CoreArry<double>& signal, const CoreEnlc& tone);
    // Generates a test signal with a step for each level.
    static void ctone(CoreArry<double>& signal, const CoreEnlc& tone);
    // Generates a test signal with a step for each combination of level and hold time.
    static void ctnpd(CoreArry<double>& signal, const CoreEnlc& tone);
    // Writes the test signal as a stereo file into the data folder.
    bool ctnmn(const CoreAnsx& name, const CoreEnlc& tone) const;
    static void ctone(std::span<double> burst, const CoreEnlc& tone, double amplitude);    // fills one burst
    // Returns where a tone begins in a recording or its envelope, or the end of the data if there is no tone.
    static int tstrt(std::span<const double> data, int from);
    // Returns the index where the data has fallen by more than `threshold` from its highest value so far, or
    // risen by more than this from its lowest value if `rising`. If there is no such index, returns the
    // data's size.
    static int tlocl(std::span<const double> data, int from, bool rising, double threshold);

    // Builds a model, at the recording's own sample rate. Throws a text if the model can't be built or saved.
    void bldmn(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    // Returns a table's value at x, interpolated between its points. Outside of the table, returns the value
    // of the nearest point.
    static double decmp(const CoreList<SORTEDLOC>& table, double x, double keyOffset);

    // Settings for `posts`, which simulates an attack or release.
    struct Settling {
        double steadyValue = 1e-6;    // time constant at full level; 0: the model's own
        double endLevel = 1e-5;       // distance from the final level; a smaller one ends the simulation
        double steadyLevel = 0.01;    // distance from the final level; a smaller one is reported as steady
    };
    // Simulates an attack or release with the times of a saved model. Reports how long it takes, and writes
    // the follower's level to the wave file `output`, unless that is "0". Pass `times` if the files with the
    // model's times are in memory, not on the disk.
    static void posts(const CoreSptr<CorePool>& pool, const CoreAnsx& model, const CoreAnsx& output,
                      const CoreEnlc& enlc, const CoreDclc& dclc, const Settling& how, CoreAnsx& text,
                      CoreSptr<CoreFsys> times = {});

    // How a response is split into segments. If there are several, the first one covers the margin at the
    // start of the response. The others divide the range between the margins evenly.
    struct Splitting {
        int segments = 0;
        double bottomMargin = 0, topMargin = 0;    // segments end between `bottomMargin` and 1 − `topMargin`
        int exptype = 0;                           // type of the follower
        bool falling = false;                      // whether the response is a release, which falls from 1
        double maximumError = 0;                   // a segment with a larger error is merged with the next
        int minimumTicks = 0;                      // a segment with fewer values is merged with the next
        double tolerance = 1e-7;                   // error at which the search for a time ends
        int iterationLimit = 5000;                 // number of trials after which the search gives up
        // Level at which the response starts. If it is negative, a release starts at 1, and an attack at 0.
        double startLevel = -1;
    };
    // Splits a response into segments, and fits the follower's attack or release time to each segment.
    static void split(const CoreSptr<CorePool>& pool, std::span<const double> values, int rate,
                      double microsecondsPerValue, const Splitting& how, CoreArry<SPLITLOC>& segments,
                      CoreAnsx& text);
    void split(const CoreAnsx& path, int microsecondsPerValue, const Splitting& how,
               CoreArry<SPLITLOC>& segments, CoreAnsx& text) const;    // splits a wave file's first channel
    // Fits the times for segments whose durations and levels are given.
    static void split(const CoreSptr<CorePool>& pool, CoreArry<SPLITLOC>& elements, const CoreEnlc& setup,
                      const CoreDclc& detector, CoreAnsx& log);

    // Simulation of a follower with an attack time, or with a release time if `falling`. Times are in
    // microseconds.

    // Continues from the follower's present state, and returns the level after `duration`.
    static double bisnc(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // Starts at level 0 for an attack, or at 1 for a release, and returns the level after `duration`.
    static double bisn3(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // Returns how many seconds an attack or release takes to reach `level`. If the level stops changing
    // before that, returns the time until then.
    static double bisn2(int rate, int time, double level, bool falling, CoreEnvf& follower);

    // Scales values from the range 0 to 1 to the range `low` to `high`.
    static void crop_(CoreArry<double>& values, double low, double high);

    // Simulate a follower for `count` samples with the times of fitted segments, and write its level to a
    // wave file. The file has a value for each `step` microseconds (0: each period of the tone). rcnst
    // selects segments by time, rcnsv by level. Return false if the write fails.
    static bool rcnst(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);
    static bool rcnsv(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);

    // umsmt compares a model with its recording. umtch also fits the model's times. Both store the
    // recording's sample rate in `setup`. If they fail, they return false and write the reason to the log.
    static bool umtch(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);
    static bool umsmt(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);
    // Removes frequencies far below the tone.
    static void debgf(const CoreEnlc& setup, CoreArry<double>& samples);

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> archive;

private:
    // The first overload builds a model from a whole recording. The second one returns the attack or release
    // time that it measures in one step of the test signal, or 0 if the tone is too short.
    void build(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double build(std::span<const double> step, const CoreAnsx& name, const Measurement& measured,
                 const CoreEnlc& enlc, const CoreDclc& dclc) const;
    // blddp does the same for a hold series. It can also write a separate model for each step.
    void blddp(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double blddp(const MeasuredStep& step, const Measurement& measured, const CoreEnlc& enlc,
                 const CoreDclc& dclc, CoreAnsx& modelName, CoreAnsx& text) const;

    CoreSptr<CoreWave> response;    // null before open_ and after close
};
