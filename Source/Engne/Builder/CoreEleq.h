#pragma once

#include "CoreList.h"
#include "CorePool.h"
#include "CoreSptr.h"

#include <span>

// Calculates equalisers: filters that give a measured signal the frequency response of another signal. The
// filter is smooth, over bands that widen with the frequency, and has minimum phase.
class CoreEleq {
public:
    // The gain that a filter is to have at a frequency.
    struct CSVFREQPRESSURE {
        CoreAnsx key;           // sort key, made from the frequency
        double freq = 0;        // Hz
        double pressure = 0;    // decibels
    };

    // The settings of a filter, in the order in which they are applied. Frequencies are in Hz; a frequency
    // below 1 turns its setting off.
    struct Fit {
        int rate = 0;
        bool windowed = false;      // applies a window to the measured signal, so that its ends don't count
        double bandFraction = 0;    // mean width of a band, as a fraction of all bins; 0: a single bin
        int bands = 0;              // number of bands; above 0, replaces `bandFraction`
        double edgeFraction = 0;    // fades both ends of the target to one level: see CoreButl::fixbd
        // Selects the band with the level that the ends fade to: 1 is the middle band, and half the sample
        // rate the highest one. Below 1, they fade to the mean level in the middle.
        int edgeReference = 0;
        double amount = 1;    // part of the correction that is applied, 0 to 1
        // Gains that replace the measured ones; the last of these gains is ignored. May be null.
        const CoreList<CSVFREQPRESSURE>* levels{};
        int smoothing = 0;    // number of bands in the moving average
        int lowLimit = 0;     // frequency below which the filter changes nothing

        // Neighbouring bands that are all raised or all lowered form a segment. If the largest change in a
        // segment exceeds the limit, in decibels, the whole segment is scaled down.
        double segmentLimit = 0;         // limit for most segments; 0 turns off all three limits
        double firstSegmentLimit = 0;    // limit for the segment with the lowest frequencies
        double crossingLimit = 0;        // limit for a segment that reaches across 5 kHz

        // The correction fades out between these frequencies, or ends at `rampStart` if there is no
        // `rampEnd`.
        int rampStart = 0, rampEnd = 0;
        short degree = 3;      // degree of the curve through the bands
        int density = 1;       // points on this curve for each band, in units of 256
        bool listed = true;    // prints the gains to the standard output
    };

    static int eqgts(int a, int b);    // returns the size of the transform for signals of these lengths

    // Calculates a filter. `spectrum` receives the spectrum of the measured signal, and `filter` that of the
    // filter. Both spectra are packed (FftInterface.h), and as long as the transform. Returns false if there
    // is nothing to compare, or if the measured signal lacks a whole band.
    static bool eqcal(std::span<double> spectrum, std::span<double> filter, std::span<const double> measured,
                      std::span<const double> target, const Fit& fit);
    // Filters `signal` so that it gets the frequency response of `target`.
    static void eqcaf(const CoreSptr<CorePool>& pool, std::span<double> signal,
                      std::span<const double> target, const Fit& fit);
};
