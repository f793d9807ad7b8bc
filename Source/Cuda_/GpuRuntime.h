/*
 * Maps kernel launches, index loops and the phases of a thread block directly onto CUDA's own
 * threads.
 */
#pragma once

#include <cuda_runtime.h>
#include <cufft.h>

template <class... Parameters, class... Arguments>
bool launch(void (*kernel)(Parameters...), dim3 grid, int threads, cudaStream_t stream,
            Arguments... arguments)
{
    cudaGetLastError();    // clears the error of an earlier call, such as a failed allocation
    kernel<<<grid, threads, 0, stream>>>(arguments...);
    return cudaGetLastError() == cudaSuccess;
}

template <class Work>
__device__ void everyIndex(int size, Work work)
{
    // The stride is the grid's total thread count: with 2 blocks of 4 threads, thread 1 of block 1
    // takes 5, 13, 21 and so on.
    for (int i = blockIdx.x * blockDim.x + threadIdx.x; i < size; i += gridDim.x * blockDim.x)
        work(i);
}

template <class Registers, int Count>
class Threads {
public:
    template <class Work>
    __device__ void each(Work work)
    {
        work(int(threadIdx.x), registers);
        __syncthreads();
    }

private:
    Registers registers;
};
