// The functions behind SimdInterface.h, under their short names. Each build exports them under the
// interface's names; the dispatcher calls its own copy while no build is loaded.
#pragma once

#include "SimdInterface.h"

extern "C" {

decltype(asmbridge_cnvs1) cnvs1, cnvs5;    // two names of one function, as in the next line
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
