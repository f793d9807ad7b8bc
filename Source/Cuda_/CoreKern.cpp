/*
 * Queues three kernels that work on spectra bin by bin. Each launch uses 32 blocks of 256 threads,
 * and everyIndex gives every block its own range of bins.
 */
#include "CoreKern.h"

#include "Complex.h"

static constexpr int blocks = 32, threads = 256;

static __global__ void multiplyAndAdd(const float2* __restrict__ spectrum,
                                      const float2* __restrict__ partitions, float2* __restrict__ ring,
                                      int bins, int count, int first)
{
    // The products go round the ring: with count 4 and first 3, products 0 to 3 are added to
    // spectra 3, 0, 1 and 2. A negative `first` would give a negative offset.
    for (int k = 0; k < count; ++k) {
        const float2* const partition = partitions + long(k) * bins;
        float2* const sum = ring + long((first + k) % count) * bins;
        everyIndex(bins, [=](int i) { sum[i] = sum[i] + spectrum[i] * partition[i]; });
    }
}

static __global__ void clear(float2* spectrum, int bins)
{
    everyIndex(bins, [=](int i) { spectrum[i] = {0, 0}; });
}

static __global__ void add(const float2* from, float2* to, int bins)
{
    everyIndex(bins, [=](int i) { to[i] = to[i] + from[i]; });
}

bool muacp(const float2* cA, const float2* cB, float2* cC, int iSize, int iPartitions, int iCircularpointer,
           cudaStream_t stream)
{
    return launch(multiplyAndAdd, blocks, threads, stream, cA, cB, cC, iSize, iPartitions, iCircularpointer);
}

bool memzr(float2* cA, int iSize, cudaStream_t stream)
{
    return launch(clear, blocks, threads, stream, cA, iSize);
}

bool addfl(const float2* cA, float2* cB, int iSize, cudaStream_t stream)
{
    return launch(add, blocks, threads, stream, cA, cB, iSize);
}
