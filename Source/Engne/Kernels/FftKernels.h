// The bodies of the FFT interface, by names that say what they do. Each build offers them under the
// interface's names; the dispatcher has its own copy, which serves while no build is loaded.
#pragma once

#include "FftInterface.h"

#include <cmath>

extern "C" {

// FftKernels.cpp
decltype(aml8u) takeMemory;
decltype(afr8u) returnMemory;
decltype(astnt) setThreads;
decltype(agtnt) getThreads;
decltype(asftz) setDenormalMode;

decltype(afic_) makeComplexFft;
decltype(afgc_) complexWorkBytes;
decltype(affci) complexForward;
decltype(afrci) complexInverse;
decltype(affc_) dropComplexFft;

decltype(ahir_) makeHilbert;
decltype(ahxr_) makeAnalytic;
decltype(ahfr_) dropHilbert;

decltype(acpfc) expandSpectrum;
decltype(ampfi) multiplyInto;
decltype(ampf_) multiplySpectra;
decltype(amfci) multiplyFullInto;
decltype(aafi_) addTo;
decltype(afrsi) fullInverse;

// RealFft.cpp, or VdspRealFft.cpp in the library that stands on vDSP
decltype(afir_) makeRealFft;
decltype(afgr_) realWorkBytes;
decltype(affri) realForward;
decltype(afrri) realInverse;
decltype(affr_) dropRealFft;
}

int samplesOf(const RealFft* spec);

// What a spec multiplies by in a direction, named by the scaling for it alone.
inline double scalingFactor(FftScaling direction, int scaling, int size)
{
    if (scaling == direction)
        return 1.0 / size;
    return scaling == FftScalesBoth ? 1 / std::sqrt(double(size)) : 1.0;
}
