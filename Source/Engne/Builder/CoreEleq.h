#pragma once

#include "CoreList.h"
#include "CorePool.h"
#include "CoreSptr.h"

#include <span>

// Equalisation: the filter that gives a measured signal the frequency response of another one. It is smooth,
// over bands that widen with the frequency, and delays no more than it has to.
class CoreEleq {
public:
    // The level that is wanted at a frequency.
    struct CSVFREQPRESSURE {
        CoreAnsx key;           // sorts by frequency
        double freq = 0;        // Hz
        double pressure = 0;    // decibels
    };

    // How the filter is made, in the order of its steps. Frequencies are in Hz; one below 1 leaves its step
    // out.
    struct Fit {
        int rate = 0;
        bool windowed = false;      // the measured signal, so that its ends don't count
        double bandFraction = 0;    // of the bins in a band, in the mean; 0: each bin is one
        int bands = 0;              // or their number
        double edgeFraction = 0;    // of the target's spectrum, at both ends, that fades to its level
        int edgeReference = 0;      // there; below 1 to that of the middle
        double amount = 1;          // of the correction
        const CoreList<CSVFREQPRESSURE>* levels{};    // in place of what was measured, but for the last one
        int smoothing = 0;                            // bands that a mean is taken of
        int lowLimit = 0;                             // below it nothing changes

        // A stretch of only boosts or only cuts is pressed until it reaches no further, in decibels.
        double segmentLimit = 0;    // 0: none of them is
        double firstSegmentLimit = 0;
        double crossingLimit = 0;    // of one that passes 5 kHz

        int rampStart = 0,
            rampEnd = 0;       // between them the correction ends, or at the start when it is alone
        short degree = 3;      // of the curve through the bands
        int density = 1;       // how many of its points are used
        bool listed = true;    // on the standard output
    };

    static int eqgts(int a, int b);    // the size of the transform for signals of two lengths

    // Spectra are packed (FftInterface.h), and as long as the transform. `spectrum` becomes that of the
    // measured signal, `filter` the filter's. False when there is nothing to compare, or to correct: the
    // measured signal lacks a whole band.
    static bool eqcal(std::span<double> spectrum, std::span<double> filter, std::span<const double> measured,
                      std::span<const double> target, const Fit& fit);
    // Filters the signal itself.
    static void eqcaf(const CoreSptr<CorePool>& pool, std::span<double> signal,
                      std::span<const double> target, const Fit& fit);
};
