#pragma once

#include "Runtime.h"

// Operations on spectra in device memory, for the convolution. Each operation is queued on the stream, and
// returns false if it couldn't be queued.

// Multiplies the spectrum cA with each of iPartitions spectra cB, and adds the products to as many spectra
// cC. The spectra cC form a ring: the first product is added to the spectrum at iCircularpointer.
bool muacp(const float2* cA, const float2* cB, float2* cC, int iSize, int iPartitions, int iCircularpointer,
           cudaStream_t stream);
bool memzr(float2* cA, int iSize, cudaStream_t stream);                      // sets cA to zero
bool addfl(const float2* cA, float2* cB, int iSize, cudaStream_t stream);    // adds cA to cB
