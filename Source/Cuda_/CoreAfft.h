#pragma once

#include "Runtime.h"

// The bridge's own FFT, of complex values and sizes that are powers of two. It transforms a batch of vectors
// at once, in place or from one buffer to another, and scales nothing.
//
// From 2048 points on, the bins come out in an order of the size's own, which its inverse undoes: spectra of
// one size can be multiplied and added, but not read bin by bin.

struct AfftPlan;
using AfftFunction = bool (*)(float2* in, float2* out, const AfftPlan& plan, cudaStream_t stream);

struct AfftPlan {
    int size, batch;
    AfftFunction forward, inverse;
};

bool acpln(AfftPlan** plan, int n, int batch);    // false, and no plan, for a size that it can't transform
void acudp(AfftPlan* plan);

// Queues the transform on the stream. Direction -1 goes to the spectrum, 1 comes back.
bool aexec(const AfftPlan& plan, float2* in, float2* out, int direction, cudaStream_t stream);

// The functions that a plan chooses from: forward and inverse for 512 points, 1024, and so on to 16384, and
// for every other size. Those for 256 points are never chosen.
extern const AfftFunction acf01, acf02, acf03, acf04, acf05, acf06, acfnv, acf00;
extern const AfftFunction aci01, aci02, aci03, aci04, aci05, aci06, acinv, aci00;

dim3 grid2D(int blocks);    // room for so many blocks, with no side longer than 65535
