// The bodies of the SIMD interface. Each build compiles them for its instruction set and offers them under
// their plain names; the dispatcher has its own copy, which serves while no build is loaded.
#pragma once

#include "SimdInterface.h"

namespace kernels {

decltype(::asmbridge_cnvs1) cnvs1;
decltype(::asmbridge_cnvm2) cnvm2;
decltype(::asmbridge_cnvm4) cnvm4;
decltype(::asmbridge_maacf) maacf;
decltype(::asmbridge_maaca) maaca;
decltype(::asmbridge_mixr1) mixr1;
decltype(::asmbridge_mixr2) mixr2;
decltype(::asmbridge_mixr3) mixr3;
decltype(::asmbridge_mkefo) mkefo;
decltype(::asmbridge_kllad) kllad;
}
