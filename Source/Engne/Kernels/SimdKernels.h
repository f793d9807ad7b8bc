// The bodies of the SIMD interface, by their short names. Each build offers them under the interface's names;
// the dispatcher has its own copy, which serves while no build is loaded.
#pragma once

#include "SimdInterface.h"

extern "C" {

decltype(asmbridge_cnvs1) cnvs1, cnvs5;    // the same computation by two names, as are the two below
decltype(asmbridge_cnvm2) cnvm2, cnvm6;
decltype(asmbridge_cnvm4) cnvm4;
decltype(asmbridge_cnvmp) cnvmp;
decltype(asmbridge_maacf) maacf;
decltype(asmbridge_maaca) maaca;
decltype(asmbridge_mixr1) mixr1;
decltype(asmbridge_mixr2) mixr2;
decltype(asmbridge_mixr3) mixr3;
decltype(asmbridge_mixr4) mixr4;
decltype(asmbridge_mkefo) mkefo;
decltype(asmbridge_kllad) kllad;
decltype(asmbridge_issm2) issm2;
decltype(asmbridge_ininc) ininc, indec;
}
