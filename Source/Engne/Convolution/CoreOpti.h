#pragma once

#include "Kernel.h"

#include <memory>

// Makes the kernels of the algorithms 0 to 17. The table in CoreCnvl.cpp says which algorithm has which
// kernel. The numbers in the names below are older than that table, and mostly differ from it.
class CoreOpti {
public:
    using Made = std::unique_ptr<Kernel>;

    // Kernels that convolve directly, one sample at a time unless stated otherwise.
    static Made cnvs0();    // in plain C++
    static Made cnvs1();    // with the SIMD library
    static Made cnvs2();    // two samples at a time, which adds latency
    // The default direct algorithm: processes several samples at a time, and uses FFTs where they are faster.
    static Made cnvs4();
    static Made cnvs5();    // the same as cnvs1
    static Made cnvs6();    // the same as cnvs2
    static Made cns18();    // uses a single sample of the response, as a gain and a delay

    // Kernels that convolve in blocks, with FFTs.
    static Made cns10();    // the whole response in one partition
    static Made cns11();    // uniform partitions
    static Made cns12();    // like cns11, with sync slots (see SyncRange) and a group sum (see GroupRole)

    // Kernels that convolve in blocks on the GPU, in single precision.
    static Made cns14();    // uniform partitions: transforms on the GPU, products on the CPU
    static Made cns15();    // transforms and products on the GPU
    static Made cns16();    // like cns15, with a group sum (see GroupRole)
    static Made cns17();    // like cns16, but with the bridge's own FFT in place of cuFFT
};
