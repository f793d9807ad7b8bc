#pragma once

#include "CoreArrd.h"
#include "CoreArry.h"
#include "CoreEnvf.h"
#include "CoreFsys.h"
#include "CoreList.h"

#include <array>

// Simulates a dynamics device from its model, and fits the model to a recording of the device. A model is
// three lists of steps, which have the attack time, the release time and the gain for each level that a
// follower detects.
//
// Hints tell the fit where each step can be heard in the recording, and which level is reached there.
// CoreDysm isn't thread-safe.
class CoreDysm {
public:
    enum iCrawtypes { iCrawtau1, iCrawtau2, iCrawvca };    // attack times, release times, gains

    struct CoreStlc {
        CoreAnsx key;         // sort key, made from the weight
        double weight = 0;    // level of the step: linear for times, in decibels for gains
        double csv = 0;       // time constant, or linear gain
        CoreAnsx item;        // file that `csv` came from

        CoreAnsx dbg2_() const;    // returns the step as text for a report
    };

    // Tells where a step can be heard in the recording.
    struct CoreHtlc {
        bool valid = false;
        int index = 0;                   // index of the step
        double targetvalue = 0;          // peak that the recording has from `perstart` to `perend`
        int perstart = 0, perend = 0;    // samples in which the peak was measured
        int taustart = 0, tauend = 0;    // samples during which the step's time applies

        CoreAnsx debug(int rate) const;    // returns the hint as text for a report
    };

    CoreDysm(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> fsys) : pool(std::move(pool)), fsys(std::move(fsys))
    {
    }

    // Returns a number as text for a report: signed, with nine decimals.
    static CoreAnsx prtvl(double value)
    {
        return CoreAnsx(value >= 0 ? "+" : "") + CoreAnsx::_FloatToStrF(value, 0, 0, 9);
    }

    // Model documents. Both operations return false if the document can't be read, and upraw also if a file
    // can't be written.

    bool ldraw(const CoreAnsx& path, iCrawtypes rt);    // replaces a list by the steps in a document
    // Writes the steps of a list back into their document and its files. With `print`, the document goes to
    // the standard output. Don't call it for gains: it removes elements with a weight below 0, which gains
    // usually have.
    bool upraw(const CoreAnsx& path, iCrawtypes rt, bool print);

    // Returns the time constant at a level; `index` receives the index of the step.
    double tau__(double level, iCrawtypes rt, int& index) const;
    double dbvca(double db) const;                  // returns the linear gain for a level in decibels
    void vca__(CoreArry<double>& samples) const;    // multiplies each sample by the gain at its level
    // dgvca and dgvc2 return the gains at levels from `start` to below `end` as text, in decibels. `start`,
    // `end` and `step` are decibels for dgvca, and amplitudes for dgvc2.
    CoreAnsx dgvca(double start, double end, double step) const;
    CoreAnsx dgvc2(double start, double end, double step) const;
    // Sets the level at which a step ends: the upper end of its band for attacks, otherwise the lower end
    // (not of steps 0 and 1).
    void change(iCrawtypes rt, int index, double weight);

    // Sets `output` to the peaks of the input's blocks, each of which lasts `micros` microseconds.
    static void shrnk(const CoreArry<double>& input, CoreArry<double>& output, int micros, int rate);
    // Searches, from the block at the sample `pos` on, for the first block whose peak is above a threshold.
    // The threshold lies `range` decibels below the peak of the block at `pos`. Returns the first sample of
    // the block that was found.
    static int soffs(const CoreArry<double>& x, int pos, double range, int micros, int rate);
    // Returns the result of soffs for a, less its result for b.
    static int soff2(const CoreArry<double>& a, const CoreArry<double>& b, int pos, double range, int micros,
                     int rate);
    static void sub_i(CoreArry<double>& a, const CoreArry<double>& b);    // subtracts b from a
    static double getgn(const CoreArry<double>& a, int from, int to);     // returns the peak magnitude
    static void setgn(CoreArry<double>& a, double gain);                  // multiplies by a gain
    // Returns the largest difference a[i] - b[i + offset], or 0 if all differences are negative.
    static double bserr(const CoreArry<double>& a, const CoreArry<double>& b, int from, int to, int offset);

    // Alignment

    // Moves a signal earlier by `shift` samples, or later if `shift` is below 0.
    static void sync_(CoreArry<double>& a, int shift);
    // Returns by how many samples b is later than a, minus 2. The first sample of a mustn't be silent. b must
    // be later, and silent until then. The comparison ignores what b has before `start`.
    int offst(const CoreArry<double>& a, const CoreArry<double>& b, int start) const;
    struct Place {
        int delay = 0;            // samples by which the response is later than the signal
        bool inverted = false;    // the response has the signal with inverted polarity
    };
    // Finds the signal in a response that is up to `furthest` samples later or earlier. For a tone, also give
    // the `period` in samples, as the waves alone could fit better some periods away.
    Place find(const CoreArry<double>& response, const CoreArry<double>& signal, int furthest,
               double period = 0) const;
    // Scales b, so that its peak between the samples `from` and `to` becomes that of a. Then moves b by less
    // than `count` samples, to where it differs least from a.
    static void bsync(const CoreArry<double>& a, CoreArry<double>& b, int from, int to, int count,
                      CoreAnsx& log);

    // Plays a signal through the model. The hints receive the places where each step begins and ends. Gains
    // are looked up at the follower's level plus `levelin` minus `levelref`, in decibels. `type` is the
    // follower's type. With `timescale`, the model's times are in thousands of seconds.
    void simlt(int rate, double levelin, double levelref, CoreArry<double>& x, int type, bool timescale);

    // Hints. `period` is always that of the test tone, in microseconds.

    void hntsz(iCrawtypes rt, double factor);    // stretches the hints of a list
    // Measures the targets of the hints in the response. Returns false if a hint lies outside of the
    // response. With `adjust`, steps without a hint get lower weights.
    bool hintm(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, CoreAnsx& log,
               bool adjust);
    // Makes hints from the times at which steps begin and the last one ends, in seconds. Returns false if
    // `times` is null.
    bool hntms(CoreArry<double>* times, int rate, iCrawtypes rt, CoreAnsx& log);
    // Adds the hints to the log.
    void dbght(iCrawtypes rt, int rate, const CoreAnsx& header, CoreAnsx& log);
    // Measures the targets of the hints. With `attackSearch` or `releaseSearch`, first stretches the hints to
    // where the response shows the steps best.
    void hntm2(iCrawtypes rt, const CoreArry<double>& response, int rate, double gaptime, int period,
               CoreAnsx& log, int iterationLimit, double tolerance, bool attackSearch, bool releaseSearch);
    // hntm3 (for releases) and hntm4 (for attacks) place the hints anew, where the response reaches evenly
    // spaced levels. `floor` receives the response's lowest peak. A second call with this value begins at a
    // lower level.
    void hntm3(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, double& floor);
    void hntm4(iCrawtypes rt, const CoreArry<double>& response, int rate, int period);

    // Fits the times of one list, so that the simulated x reaches the targets of the list's hints. Returns
    // whether at least one step was fitted.
    bool umtch(iCrawtypes rt, int rate, double levelin, double levelref, CoreArry<double>& x, int type,
               bool timescale, CoreAnsx& log, double tolerance, int iterationLimit);

    std::array<CoreArrd<CoreHtlc>, 2> hints;    // index: iCrawtau1 or iCrawtau2
    std::array<CoreList<CoreStlc>, 3> steps;    // index: an iCrawtypes

private:
    struct Fitting;    // the state of a running umtch

    // Fits one step from the sample `start` on. Returns the step's new time, or −1 if the fit failed.
    double umtcm(Fitting& fitting, int start, CoreHtlc& hint);
    // Simulates a step with the given time, and returns the peak at the hint's end. `levelAtEnd` receives the
    // follower's level there.
    static double umtcn(Fitting& fitting, int start, double time, const CoreHtlc& hint, double& levelAtEnd);

    void lowerStepsWithoutHint(iCrawtypes rt);

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> fsys;
};
