#pragma once

#include "Kernel.h"

#include <memory>

// The kernels of the engines 0 to 17. Which engine has which is in the table of CoreCnvl.cpp: the numbers in
// these names are older than that.
class CoreOpti {
public:
    using Made = std::unique_ptr<Kernel>;

    // Direct sums, without latency. They differ in the code that adds: plain, or one of the SIMD library's.
    static Made cnvs0();
    static Made cnvs1();
    static Made cnvs2();    // two samples at a time
    static Made cnvs4();
    static Made cnvs5();
    static Made cnvs6();    // two samples at a time
    static Made cns18();    // a single tap of the response, as a gain and a delay

    // Spectra.
    static Made cns10();    // the whole response in one
    static Made cns11();    // uniform partitions
    static Made cns12();    // the same, with sync slots and a common bank

    // Spectra on the GPU, in single precision. Later ones can use a common bank.
    static Made cns14();    // uniform partitions: transforms there, products here
    static Made cns15();
    static Made cns16();
    static Made cns17();    // with the bridge's own transforms
};
