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

// Makes models of dynamics devices. Whoever measures one plays a test signal through it, a row of tones at
// falling levels, and records what comes out. From the recording this class reads how long the device takes
// to follow each level, and writes a document that names those times. A model can then be compared with the
// recording, and fitted to it.
//
// It also reads single responses into memory, which is how programs get their measured curves.
//
// Whatever it finds and does is told in lines that it adds to a text of the caller's.
class CoreEnvu {
public:
    static constexpr const char* sCwriteformat = "(%.2f dB)";    // a level in names and reports

    enum Tone { square, whiteNoise, sine, constant };    // others are silent

    // The test signal. Each level is a step of its own: a pause, a burst of the tone, another pause.
    struct CoreEnlc {
        int tonetype = square;
        int rate = 0;
        int period = 0;             // of the tone, in microseconds
        double tonelength = 0;      // of a burst, in seconds
        double pause = 0;           // seconds of silence before and after the bursts of each level
        int levels = 0;             // how many steps
        double levelstep = 0;       // decibels that each is lower than the one before
        double startlevel = 0;      // decibels, of the first
        bool tonedouble = false;    // the file holds 64-bit samples
        bool release = false;       // a second burst follows the first, to time the way to its level
        double secondlength = 0;    // seconds
        double secondoffset = 0;    // decibels from the first
        // A step for each hold time of each level. The tone should have 4 kHz or more: it is measured behind
        // a filter that hardly lets 1 kHz pass.
        bool holdseries = false;
        CoreArry<double> holdtimes;    // seconds of the first burst; the second fills the rest
        bool kscale = false;           // measured times are divided by 1000

        double levelOf(int step) const { return startlevel - step * levelstep; }    // decibels
        int samples(double seconds) const;
        int stepSamples() const;              // of each level, or of each hold time
        int windows(double seconds) const;    // periods of the tone

        // The burst of each step that is measured, as places in the signal: the only one, or the second one.
        struct Burst {
            int begin, end;
        };
        std::vector<Burst> bursts() const;
    };

    // How a model is built from the response.
    struct CoreDclc {
        bool datadouble = false;    // it is written with 64-bit samples
        int exptype = 0;            // the follower type that it imitates
        bool weighttime = false;    // elements are placed by time, not by level
        bool splitmode = false;     // otherwise their mean counts
        int segments = 0;           // into which a transition is cut
        bool perhold = false;       // a model for each hold time, not for each level
        int firsthold = 0, lasthold = 0;

        // What the models' documents, and elements in them that name other models, begin with.
        enum Template { summary = 1, releaseElement, element, stepModel, levelModel, templateCount };
        CoreArry<CoreAnsx> templates;
    };

    // A point of a curve over level differences, sorted by its key.
    struct SORTEDLOC {
        CoreAnsx key;
        double x = 0, y = 0;
        CoreAnsx source;    // the file that it came from
    };

    // A stretch of a response between two levels, and the follower that takes the same way.
    struct SPLITLOC {
        bool valid = false;          // the follower came near enough
        int istart = 0, iend = 0;    // its values
        int ulength = 0;             // in microseconds
        int utime = 0;               // the follower's attack or release time, in microseconds
        double ystart = 0;
        double yend = 0;        // where it should end; once fitted, where the follower ended
        double duration = 0;    // in seconds
        double tstart = 0, tend = 0;
        double target = 0;    // where it should end
    };

    // What a later fit of several models needs to know of each.
    struct CoreUmtc {
        struct Paths {
            CoreAnsx model, measurement;
        };
        std::array<CoreArrd<Paths>, 2> pairs;    // of attacks and of releases, by the index of the model
        CoreEnlc settings;
        CoreDclc modelsettings;
    };

    // A recording, and the model that it becomes.
    struct Measurement {
        CoreAnsx measurement;                 // the recording: a wave file
        CoreAnsx modelFile;                   // its name without extension is that of the model's folder
        CoreAnsx modelTemplate;               // XML that completes the model's document
        CoreSptr<DataCollector> collector;    // gathers the measured times; may be none
        bool dryRun = false;                  // collects nothing
        int firstModel = 0;                   // of a series, only the models from this one
        int lastModel = 0;                    // to this one are built
        int modelIndex = 0;                   // which this one is
        CoreList<SORTEDLOC>* table{};         // what level differences stand for; without it levels count
        double keyOffset = 0;                 // of its keys
        CoreUmtc* match{};                    // is filled for a later fit, when there is one
    };

    // What a model is compared with, and the files that tell how near it came.
    struct Comparison {
        int levelref = 0;     // decibels
        int leveldrop = 0;    // decibels by which the model hears the signal softer
        CoreAnsx vcadoc, attackdoc, releasedoc;
        CoreAnsx measuredwav;
        CoreAnsx alignedwav, simulatedwav, fittedwav;    // are written
        bool plainattack = false;                        // the setup becomes one of attacks
        // Only for a fit
        bool keepdocs = false;                               // doesn't write what it found
        double hinttolerance = 0;                            // decibels
        CoreArry<double>*releasemarks{}, *attackmarks{};     // where steps begin, in seconds; may be none
        bool attacksearch = false, releasesearch = false;    // looks for better places
        // Only for a comparison
        bool simulate = true;    // otherwise the recording is only aligned
    };

    CoreEnvu(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> archive);

    // Responses: a wave file, or sample values as text (".CSV")
    long open_(const CoreAnsx& path);    // how many samples there are; 0 when it can't be read
    // The samples, in one channel; of a stereo file the second one. Whoever holds them keeps them.
    CoreSptr<CoreWave> getim() const { return response; }
    void close() { response.reset(); }

    // Test signals
    static void ctnmn(CoreArry<double>& signal, const CoreEnlc& tone);    // the one that `tone` asks for:
    static void ctone(CoreArry<double>& signal, const CoreEnlc& tone);    // a step for each level
    static void ctnpd(CoreArry<double>& signal, const CoreEnlc& tone);    // or one for each hold time, too
    bool ctnmn(const CoreAnsx& name, const CoreEnlc& tone) const;    // as a stereo file in the data folder
    static void ctone(std::span<double> burst, const CoreEnlc& tone, double amplitude);    // one burst
    // Where a tone begins in a recording or its envelope; the end when none does.
    static int tstrt(std::span<const double> data, int from);
    // The first value that lies further than the threshold below the highest (rising: above the lowest)
    // before it.
    static int tlocl(std::span<const double> data, int from, bool rising, double threshold);

    // Models. Throws a text when there is nothing to make one of, or no way to save it; an older one stays.
    // The recording's own rate counts.
    void bldmn(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    // The table's value at x: linear between two points, the nearest one's outside.
    static double decmp(const CoreList<SORTEDLOC>& table, double x, double keyOffset);

    // Lets a follower take the times of a saved model as its level moves, tells how long that lasts, and
    // writes its level as a wave file ("0" for none). `times` holds the values that the model names, when
    // they aren't files beside it.
    struct Settling {
        double steadyValue = 1e-6;    // the time constant at full level; 0 leaves it as it is
        double endLevel = 1e-5;       // ends when it comes that near
        double steadyLevel = 0.01;    // counts as steady when it does
    };
    static void posts(const CoreSptr<CorePool>& pool, const CoreAnsx& model, const CoreAnsx& output,
                      const CoreEnlc& enlc, const CoreDclc& dclc, const Settling& how, CoreAnsx& text,
                      CoreSptr<CoreFsys> times = {});

    // Splitting a response into stretches of equal height
    struct Splitting {
        int segments = 0;
        double bottomMargin = 0, topMargin = 0;    // keep the first and last level off 0 and 1
        int exptype = 0;                           // the follower's
        bool falling = false;                      // from 1 down, and the release times count
        double maximumError = 0;                   // a stretch that is further off joins the next one
        int minimumTicks = 0;                      // and so does one of fewer values
        double tolerance = 1e-7;                   // ends the search for a time
        int iterationLimit = 5000;                 // and so does this many trials
        double startLevel = -1;                    // below 0 the one that fits the direction
    };
    static void split(const CoreSptr<CorePool>& pool, std::span<const double> values, int rate,
                      double microsecondsPerValue, const Splitting& how, CoreArry<SPLITLOC>& segments,
                      CoreAnsx& text);
    void split(const CoreAnsx& path, int microsecondsPerValue, const Splitting& how,
               CoreArry<SPLITLOC>& segments, CoreAnsx& text) const;    // of a wave file's first channel
    // The times of stretches whose durations and levels are given.
    static void split(const CoreSptr<CorePool>& pool, CoreArry<SPLITLOC>& elements, const CoreEnlc& setup,
                      const CoreDclc& detector, CoreAnsx& log);

    // What a follower does with an attack (falling: release) time. Times are in microseconds.
    // Its level after running on for a while from where it is,
    static double bisnc(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // the same from the start,
    static double bisn3(int rate, int time, int duration, bool falling, CoreEnvf& follower);
    // and how many seconds it takes from the start to a level.
    static double bisn2(int rate, int time, double level, bool falling, CoreEnvf& follower);

    static void crop_(CoreArry<double>& values, double low, double high);    // from 0 to 1 onto low to high

    // Replays the stretches with a follower for `count` samples, and writes its level as a wave file with a
    // value for each `step` microseconds (0: each period of the tone). False when that failed.
    // Each stretch begins at its time
    static bool rcnst(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);
    // or at its level.
    static bool rcnsv(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                      const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step = 0);

    // Checking a model against its recording; false when that can't be read, or a result not be written.
    // The setup takes the recording's rate.
    static bool umtch(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);    // and fits its times
    static bool umsmt(const CoreSptr<CorePool>& pool, CoreEnlc& setup, const CoreDclc& detector,
                      const Comparison& with, CoreAnsx& log);
    static void debgf(const CoreEnlc& setup, CoreArry<double>& samples);    // removes what is below the tone

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> archive;

private:
    // A whole recording, and one of its steps: the answer is the time in seconds, or 0.
    void build(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double build(std::span<const double> step, const CoreAnsx& name, const Measurement& measured,
                 const CoreEnlc& enlc, const CoreDclc& dclc) const;
    // The same for a hold series, which can give each step a model of its own.
    void blddp(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc, CoreAnsx& text) const;
    double blddp(const MeasuredStep& step, const Measurement& measured, const CoreEnlc& enlc,
                 const CoreDclc& dclc, CoreAnsx& modelName, CoreAnsx& text) const;

    CoreSptr<CoreWave> response;    // none before the first file
};
