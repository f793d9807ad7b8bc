// The implementations of the functions in FftInterface.h, under descriptive names. The builds for the CPUs
// export them under the interface's names. The dispatcher calls its own copies while no build is loaded.
#pragma once

#include "FftInterface.h"

extern "C" {

decltype(aml8u) takeMemory;
decltype(afr8u) returnMemory;
decltype(astnt) setThreads;
decltype(agtnt) getThreads;
decltype(asftz) setDenormalMode;

decltype(afir_) makeRealFft;
decltype(afgr_) realWorkBytes;
decltype(affri) realForward;
decltype(afrri) realInverse;
decltype(afrsi) fullInverse;
decltype(affr_) dropRealFft;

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
}
