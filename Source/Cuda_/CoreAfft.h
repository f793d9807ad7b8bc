#pragma once

#include "Runtime.h"

// The bridge's own FFT, for complex values and for sizes that are powers of two. It transforms a batch of
// vectors at once, in place or from one buffer to another, without scaling.
//
// From 2048 points on, the bins of a spectrum are out of order, in a way that depends on the size. The
// inverse transform expects the same order. So spectra of one size can be multiplied and added, but not read
// bin by bin.

struct AfftPlan;
using AfftFunction = bool (*)(float2* in, float2* out, const AfftPlan& plan, cudaStream_t stream);

struct AfftPlan {
    int size, batch;
    AfftFunction forward, inverse;
};

// Makes a plan; returns false, and a null plan, if the size can't be transformed.
bool acpln(AfftPlan** plan, int n, int batch);
void acudp(AfftPlan* plan);    // deletes a plan

// Queues a transform on the stream: forward if `direction` is -1, inverse if it is 1. Returns false if the
// transform couldn't be queued.
bool aexec(const AfftPlan& plan, float2* in, float2* out, int direction, cudaStream_t stream);

// The functions that a plan chooses from: acf… are forward, aci… inverse. 01 to 06 are for 512, 1024 ...
// 16384 points, and nv is for every other size. 00 is for 256 points, and is never chosen.
extern const AfftFunction acf01, acf02, acf03, acf04, acf05, acf06, acfnv, acf00;
extern const AfftFunction aci01, aci02, aci03, aci04, aci05, aci06, acinv, aci00;

dim3 grid2D(int blocks);    // returns a grid with room for these blocks, and with no side longer than 65535
