// The bodies of the FFT interface. Each build compiles them for its instruction set and offers them under
// their plain names; the dispatcher has its own copy, which serves while no build is loaded.
#pragma once

#include "FftInterface.h"

namespace kernels {

decltype(::aml8u) aml8u;
decltype(::afr8u) afr8u;
decltype(::astnt) astnt;
decltype(::agtnt) agtnt;
decltype(::asftz) asftz;
decltype(::asdaz) asdaz;

decltype(::afir_) afir_;
decltype(::afgr_) afgr_;
decltype(::affri) affri;
decltype(::afrri) afrri;
decltype(::afrsi) afrsi;
decltype(::affr_) affr_;

decltype(::afic_) afic_;
decltype(::afgc_) afgc_;
decltype(::affci) affci;
decltype(::afrci) afrci;
decltype(::affc_) affc_;

decltype(::ahir_) ahir_;
decltype(::ahxr_) ahxr_;
decltype(::ahfr_) ahfr_;

decltype(::acpfc) acpfc;
decltype(::ampfi) ampfi;
decltype(::ampf_) ampf_;
decltype(::amfci) amfci;
decltype(::aafi_) aafi_;
}
