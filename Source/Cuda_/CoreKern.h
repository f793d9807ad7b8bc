#pragma once

#include "Runtime.h"

// What the convolution does with spectra on the device. Each is queued on the stream; false when that failed.

// Multiplies the spectrum cA with each of iPartitions spectra cB and adds the products to as many spectra cC:
// a ring, in which the first product belongs to the one at iCircularpointer.
bool muacp(const float2* cA, const float2* cB, float2* cC, int iSize, int iPartitions, int iCircularpointer,
           cudaStream_t stream);
bool memzr(float2* cA, int iSize, cudaStream_t stream);
bool addfl(const float2* cA, float2* cB, int iSize, cudaStream_t stream);    // adds cA to cB
