// The implementations of the functions in SimdInterface.h, under short names. The builds for the CPUs export
// them under the interface's names. The dispatcher calls its own copies while no build is loaded.
#pragma once

#include "SimdInterface.h"

extern "C" {

decltype(asmbridge_cnvs1) cnvs1, cnvs5;    // cnvs5 is an alias of cnvs1, and cnvm6 of cnvm2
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
