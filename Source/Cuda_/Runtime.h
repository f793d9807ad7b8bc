#pragma once

// The bridge is written for the CUDA runtime and cuFFT. Compiled by nvcc it uses them; compiled by anything
// else it uses a stand-in that does the same work on the processor, for machines without a GPU and for the
// tests. Both offer, under one name:
//
// launch(kernel, grid, threads, stream, arguments...)
//     queues a kernel of `threads` threads a block; false when the runtime refuses it.
// everyIndex(size, work)
//     in a kernel, spreads the calls work(0) ... work(size - 1) over all its threads.
// Threads<Registers, Count>
//     in a kernel, the Count threads of a block, each with Registers of its own. each(work) calls
//     work(thread, registers) for all of them, and returns when all are done.
#ifdef __CUDACC__
#include "GpuRuntime.h"
#else
#include "CpuRuntime.h"
#endif
