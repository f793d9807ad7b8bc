#pragma once

#include "Runtime.h"

// Operations on spectra in device memory, for the convolution. Each operation is queued on the stream, and
// returns false if it couldn't be queued.

// Multiplies the spectrum cA by each of the iPartitions spectra at cB. cC is a ring of as many spectra:
// product k is added to the spectrum (iCircularpointer + k) % iPartitions.
bool muacp(const float2* cA, const float2* cB, float2* cC, int iSize, int iPartitions, int iCircularpointer,
           cudaStream_t stream);
bool memzr(float2* cA, int iSize, cudaStream_t stream);                      // sets cA to zero
bool addfl(const float2* cA, float2* cB, int iSize, cudaStream_t stream);    // adds cA to cB
