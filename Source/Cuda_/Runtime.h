#pragma once

// The bridge is written for the CUDA runtime and cuFFT, which it uses if nvcc compiles it. With any other
// compiler, it uses a replacement that does the same work on the CPU, for machines without a GPU and for
// tests. GpuRuntime.h and CpuRuntime.h both offer:
//
// launch(kernel, grid, threads, stream, arguments...)
//     queues a kernel with `threads` threads in each block; returns false if the runtime refuses it.
// everyIndex(size, work)
//     in a kernel, spreads the calls work(0) ... work(size - 1) over all its threads.
// Threads<Registers, Count>
//     in a kernel, the Count threads of a block, each with Registers of its own. each(work) calls
//     work(thread, registers) for all of them, and returns when all calls have ended.
#ifdef __CUDACC__
#include "GpuRuntime.h"
#else
#include "CpuRuntime.h"
#endif
