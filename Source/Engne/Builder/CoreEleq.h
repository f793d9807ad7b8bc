#pragma once

#include "CoreList.h"
#include "CorePool.h"
#include "CoreSptr.h"

#include <span>

// Calculates equalisers: filters that give a measured signal the frequency response of another signal. The
// filters have minimum phase, and are smoothed over bands that get wider with the frequency.
class CoreEleq {
public:
    // The gain that a filter should have at a frequency.
    struct CSVFREQPRESSURE {
        CoreAnsx key;           // sort key, made from the frequency
        double freq = 0;        // Hz
        double pressure = 0;    // decibels
    };

    // The settings of a filter, in the order in which they are applied. Frequencies are in Hz; a frequency
    // below 1 turns its setting off.
    struct Fit {
        int rate = 0;
        bool windowed = false;      // whether a window function is applied to the measured signal
        double bandFraction = 0;    // mean width of a band, as a fraction of all bins; 0: a single bin
        int bands = 0;              // number of bands; 0: given by `bandFraction`
        // The lowest and highest bands of the target's spectrum can fade to one level. `edgeFraction` sets
        // how many bands fade: see CoreButl::fixbd. `edgeReference` selects a band that has this level, from
        // 1 (middle band) to half the sample rate (highest band). Below 1: mean level of the middle bands.
        double edgeFraction = 0;
        int edgeReference = 0;
        double amount = 1;    // part of the correction that is applied, 0 to 1
        // Gains that replace the measured ones; the last of these gains is ignored. May be null.
        const CoreList<CSVFREQPRESSURE>* levels{};
        int smoothing = 0;    // number of bands in a moving average of the gains
        int lowLimit = 0;     // frequency below which the filter changes nothing

        // Neighbouring bands that are all raised or all lowered form a segment. If a band changes by more
        // than the segment's limit, in decibels, the whole segment is scaled down.
        double segmentLimit = 0;         // limit for segments other than the two below; 0: no limits at all
        double firstSegmentLimit = 0;    // limit for the segment with the lowest frequencies
        double crossingLimit = 0;        // limit for the segment at 5 kHz

        // The correction fades out between the frequencies `rampStart` and `rampEnd`. If `rampEnd` is 0, the
        // correction ends at `rampStart`.
        int rampStart = 0, rampEnd = 0;
        short degree = 3;      // degree of the B-spline that smooths the gains
        int density = 1;       // points of this spline for each band, in units of 256
        bool listed = true;    // whether to print the gains to the standard output
    };

    static int eqgts(int a, int b);    // returns the FFT size for signals of these lengths

    // Calculates a filter. `spectrum` receives the spectrum of the measured signal, and `filter` that of the
    // filter. Both have the FFT size, and are packed (see FftInterface.h). Returns false if there are no
    // bands, or if the measured signal is silent in a band.
    static bool eqcal(std::span<double> spectrum, std::span<double> filter, std::span<const double> measured,
                      std::span<const double> target, const Fit& fit);
    // Filters `signal` so that it gets the frequency response of `target`.
    static void eqcaf(const CoreSptr<CorePool>& pool, std::span<double> signal,
                      std::span<const double> target, const Fit& fit);
};
