#pragma once

#include "CoreArrd.h"
#include "CoreArry.h"
#include "CoreEnvf.h"
#include "CoreFsys.h"
#include "CoreList.h"

#include <array>

// Simulates a dynamics device, such as a compressor, from its model. Also fits the model to a recording of
// the device. A model has three lists: attack times, release times and gains. An entry of a list is a level,
// and the value for it.
//
// CoreDysm isn't thread-safe.
class CoreDysm {
public:
    enum iCrawtypes { iCrawtau1, iCrawtau2, iCrawvca };    // attack times, release times, gains

    struct CoreStlc {
        CoreAnsx key;         // sort key, made from the weight
        double weight = 0;    // level of the entry: an amplitude for times, decibels for gains
        double csv = 0;       // time constant, or linear gain
        CoreAnsx item;        // name of the file for `csv`

        CoreAnsx dbg2_() const;    // returns the entry as text for a report
    };

    // A hint for the fit: in which part of the recording an entry applies, and which peak should be reached
    // at this part's end.
    struct CoreHtlc {
        bool valid = false;
        int index = 0;                   // index of the entry in its list
        double targetvalue = 0;          // peak that should be reached from `perstart` to `perend`
        int perstart = 0, perend = 0;    // range of samples for this peak
        int taustart = 0, tauend = 0;    // range of samples in which the entry applies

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

    // Model documents. ldraw and upraw return false if the document can't be read. upraw also returns false
    // if writing a file fails.

    bool ldraw(const CoreAnsx& path, iCrawtypes rt);    // loads a list from a document
    // Saves a list: changes the document's elements, and writes the values to their files. With `print`,
    // prints the document instead of saving it. Don't call it for gains: it removes elements with a weight
    // below 0, which gains usually have.
    bool upraw(const CoreAnsx& path, iCrawtypes rt, bool print);

    // Returns the time constant at a level; `index` receives the index of the entry.
    double tau__(double level, iCrawtypes rt, int& index) const;
    double dbvca(double db) const;                  // returns the linear gain for a level in decibels
    void vca__(CoreArry<double>& samples) const;    // multiplies each sample by the gain at its level
    // dgvca and dgvc2 return the gains at levels from `start` to below `end` as text, in decibels. `start`,
    // `end` and `step` are decibels for dgvca, and amplitudes for dgvc2.
    CoreAnsx dgvca(double start, double end, double step) const;
    CoreAnsx dgvc2(double start, double end, double step) const;
    // Moves one end of an entry's band of levels to `weight`: the upper end for attacks, otherwise the lower
    // end. A lower end is only moved if `index` is 2 or more.
    void change(iCrawtypes rt, int index, double weight);

    // Divides the input into blocks of `micros` microseconds, and writes the peak of each block to `output`.
    static void shrnk(const CoreArry<double>& input, CoreArry<double>& output, int micros, int rate);
    // Finds a rise in level. Returns the first sample of the first block whose peak is more than −`range`
    // decibels above that of the block at `pos`. The search begins at this block, and also ends there if
    // `range` is above 0.
    static int soffs(const CoreArry<double>& x, int pos, double range, int micros, int rate);
    // Returns the result of soffs for a minus the result for b.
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
    // Returns the delay of b relative to a, lowered by 2 samples. The sound must begin at the first sample of
    // a, and b must begin with silence. Samples of b before `start` aren't compared.
    int offst(const CoreArry<double>& a, const CoreArry<double>& b, int start) const;
    struct Place {
        int delay = 0;            // samples by which the response is later than the signal
        bool inverted = false;    // whether the response has inverted polarity
    };
    // Finds the delay of a response relative to the signal: up to `furthest` samples later or earlier. For a
    // tone, pass its `period` in samples. Otherwise the delay may be wrong by half a period or more.
    Place find(const CoreArry<double>& response, const CoreArry<double>& signal, int furthest,
               double period = 0) const;
    // Scales b to the peak of a, measured from the sample `from` to `to`. Then shifts b by less than `count`
    // samples, to the position where it differs least from a.
    static void bsync(const CoreArry<double>& a, CoreArry<double>& b, int from, int to, int count,
                      CoreAnsx& log);

    // Plays the signal x through the model, and stores in the hints where each entry applies. Gains are
    // looked up at the follower's level plus `levelin` minus `levelref`, in decibels. `type` is the
    // follower's type. With `timescale`, the model's times are in units of 1000 seconds.
    void simlt(int rate, double levelin, double levelref, CoreArry<double>& x, int type, bool timescale);

    // Hints. `period` is always that of the test tone, in microseconds.

    void hntsz(iCrawtypes rt, double factor);    // stretches the time ranges of a list's hints
    // Sets the target of each hint to the peak that the response has at the hint's end. Returns false if a
    // hint ends outside of the response. With `adjust`, reduces the weights of entries that have no hint.
    bool hintm(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, CoreAnsx& log,
               bool adjust);
    // Assigns the intervals between `times` (in seconds) to the hints of a list, from the last hint to the
    // first. If there are fewer intervals than hints, inserts more times. Returns false if `times` is null.
    bool hntms(CoreArry<double>* times, int rate, iCrawtypes rt, CoreAnsx& log);
    // Adds the hints to the log.
    void dbght(iCrawtypes rt, int rate, const CoreAnsx& header, CoreAnsx& log);
    // Sets the targets of the hints from the response. `attackSearch` (for attacks) and `releaseSearch` (for
    // releases) turn on a search for better positions of the hints.
    void hntm2(iCrawtypes rt, const CoreArry<double>& response, int rate, double gaptime, int period,
               CoreAnsx& log, int iterationLimit, double tolerance, bool attackSearch, bool releaseSearch);
    // hntm3 (for releases) and hntm4 (for attacks) move the hints to where the response reaches evenly spaced
    // levels. hntm3 is called twice: first with a `floor` of 0, which it sets to the lowest peak. In the
    // second call, the levels begin halfway between this peak and the lowest target.
    void hntm3(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, double& floor);
    void hntm4(iCrawtypes rt, const CoreArry<double>& response, int rate, int period);

    // Fits the model's attack or release times: the signal x, played through the model, should reach the
    // targets of the hints. Returns whether at least one time was fitted.
    bool umtch(iCrawtypes rt, int rate, double levelin, double levelref, CoreArry<double>& x, int type,
               bool timescale, CoreAnsx& log, double tolerance, int iterationLimit);

    std::array<CoreArrd<CoreHtlc>, 2> hints;    // index: iCrawtau1 or iCrawtau2
    std::array<CoreList<CoreStlc>, 3> lists;    // index: a value of iCrawtypes

private:
    struct Fitting;    // the state of a running umtch

    // Fits the attack or release time of one entry, in a simulation that begins at the sample `start`.
    // Returns the new time, or −1 if the fit failed.
    double umtcm(Fitting& fitting, int start, CoreHtlc& hint);
    // Simulates an entry with the given time, and returns the peak of the model's output at the hint's end.
    // `levelAtEnd` receives the level of the envelope follower at this point.
    static double umtcn(Fitting& fitting, int start, double time, const CoreHtlc& hint, double& levelAtEnd);

    void lowerEntriesWithoutHint(iCrawtypes rt);

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> fsys;
};
