#pragma once

#include "CoreArrd.h"
#include "CoreArry.h"
#include "CoreEnvf.h"
#include "CoreFsys.h"
#include "CoreList.h"

#include <array>

// Simulates a dynamics device from its model, and fits the model to a recording of the device. A model is
// three lists of steps: the time constants of attack and of release for each level that a follower detects,
// and the gain for each level of the input.
//
// Hints tell the fit where in the recording each step shows, and which level is reached there. It serves one
// thread.
class CoreDysm {
public:
    enum iCrawtypes { iCrawtau1, iCrawtau2, iCrawvca };    // attack times, release times, gains

    struct CoreStlc {
        CoreAnsx key;         // sorts by weight
        double weight = 0;    // the level: linear for times, in decibels for gains
        double csv = 0;       // the time constant or the linear gain
        CoreAnsx item;        // the file that it came from

        CoreAnsx dbg2_() const;    // as a line of a report
    };

    struct CoreHtlc {
        bool valid = false;
        int index = 0;                   // of the step that it belongs to
        double targetvalue = 0;          // the magnitude at its end
        int perstart = 0, perend = 0;    // the samples in which that was measured
        int taustart = 0, tauend = 0;    // the samples that the step governs

        CoreAnsx debug(int rate) const;    // as a line of a report
    };

    CoreDysm(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> fsys) : pool(std::move(pool)), fsys(std::move(fsys))
    {
    }

    // A number in a report: signed, with nine decimals.
    static CoreAnsx prtvl(double value)
    {
        return CoreAnsx(value >= 0 ? "+" : "") + CoreAnsx::_FloatToStrF(value, 0, 0, 9);
    }

    // Model documents; false when they can't be read or written
    bool ldraw(const CoreAnsx& path, iCrawtypes rt);    // replaces the list
    bool upraw(const CoreAnsx& path, iCrawtypes rt,
               bool print);    // never for gains: removes weights below 0

    // The model
    double tau__(double level, iCrawtypes rt, int& index) const;    // the time at a level, and its step
    double dbvca(double db) const;                                  // the gain at a level
    void vca__(CoreArry<double>& samples) const;                    // gives each sample the gain of its level
    CoreAnsx dgvca(double start, double end, double step) const;    // the gains as text, by decibels
    CoreAnsx dgvc2(double start, double end, double step) const;    // or by amplitude
    void change(iCrawtypes rt, int index, double weight);           // moves a step

    // Levels of a signal
    static void shrnk(const CoreArry<double>& input, CoreArry<double>& output, int micros, int rate);
    static int soffs(const CoreArry<double>& x, int pos, double range, int micros, int rate);
    static int soff2(const CoreArry<double>& a, const CoreArry<double>& b, int pos, double range, int micros,
                     int rate);
    static void sub_i(CoreArry<double>& a, const CoreArry<double>& b);
    static double getgn(const CoreArry<double>& a, int from, int to);
    static void setgn(CoreArry<double>& a, double gain);
    static double bserr(const CoreArry<double>& a, const CoreArry<double>& b, int from, int to, int offset);

    // Alignment
    static void sync_(CoreArry<double>& a, int shift);    // earlier; with a negative shift later
    int offst(const CoreArry<double>& a, const CoreArry<double>& b, int start) const;
    struct Place {
        int delay = 0;            // samples by which the response is later
        bool inverted = false;    // it has the signal upside down
    };
    // Where the response has the signal. `furthest` is less than the signal's length. A tone, with its period
    // in samples, is found by its bursts: elsewhere it can fit better when the response is late by a part of
    // a sample.
    Place find(const CoreArry<double>& response, const CoreArry<double>& signal, int furthest,
               double period = 0) const;
    // Gives b the gain and place of a, as they are between two samples.
    static void bsync(const CoreArry<double>& a, CoreArry<double>& b, int from, int to, int count,
                      CoreAnsx& log);

    // Plays a signal through the model, and marks where each step begins and ends.
    void simlt(int rate, double levelin, double levelref, CoreArry<double>& x, int type, bool timescale);

    // Hints. Periods are those of the test tone, in microseconds.
    void hntsz(iCrawtypes rt, double factor);    // stretches them
    bool hintm(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, CoreAnsx& log,
               bool adjust);
    bool hntms(CoreArry<double>* times, int rate, iCrawtypes rt, CoreAnsx& log);
    void dbght(iCrawtypes rt, int rate, const CoreAnsx& header, CoreAnsx& log);
    // Looks for the places that fit the response best.
    void hntm2(iCrawtypes rt, const CoreArry<double>& response, int rate, double gaptime, int period,
               CoreAnsx& log, int iterationLimit, double tolerance, bool attackSearch, bool releaseSearch);
    void hntm3(iCrawtypes rt, const CoreArry<double>& response, int rate, int period, double& floor);
    void hntm4(iCrawtypes rt, const CoreArry<double>& response, int rate, int period);

    // Fits the times of one list so that the simulated x reaches the targets of its hints. False when none
    // was.
    bool umtch(iCrawtypes rt, int rate, double levelin, double levelref, CoreArry<double>& x, int type,
               bool timescale, CoreAnsx& log, double tolerance, int iterationLimit);

    std::array<CoreArrd<CoreHtlc>, 2> hints;    // of both lists of times
    std::array<CoreList<CoreStlc>, 3> steps;

private:
    struct Fitting;    // one that is under way

    // The fit of one step from a sample on: its new time, or -1.
    double umtcm(Fitting& fitting, int start, CoreHtlc& hint);
    // The peak that a time leads to, and the follower's level at the hint's end.
    static double umtcn(Fitting& fitting, int start, double time, const CoreHtlc& hint, double& levelAtEnd);

    void sinkUnnamed(iCrawtypes rt);    // steps that no hint names

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> fsys;
};
