/*
 * Declares the device calls and lets kernels run as ordinary functions. `launch` sets gridDim,
 * then steps blockIdx through the grid and calls the kernel at every position. Inside the kernel,
 * everyIndex reads both variables to find the block's share of the work, while Threads runs a
 * block's threads in turn and keeps their values between steps.
 */
#pragma once

#include <cstddef>

// Replaces the parts of the CUDA runtime and of cuFFT that the bridge uses. The CPU acts as the only device,
// and finishes every copy, kernel and transform before the call returns.

#define __global__
#define __device__
#define __shared__
#define __forceinline__ inline __attribute__((always_inline))

// Success is zero, which init_ relies on when it returns the code as an int.
enum cudaError_t {
    cudaSuccess = 0,
    cudaErrorInvalidValue = 1,
    cudaErrorMemoryAllocation = 2,
    cudaErrorInvalidDevice = 101,
    cudaErrorNotReady = 600
};
enum cudaMemcpyKind { cudaMemcpyHostToDevice = 1, cudaMemcpyDeviceToHost = 2 };
enum cudaDeviceAttr { cudaDevAttrClockRate = 13 };
constexpr unsigned cudaDeviceScheduleBlockingSync = 4;
constexpr unsigned cudaEventBlockingSync = 1;

struct cudaDeviceProp {
    char name[256];
    size_t totalGlobalMem;
};
using cudaStream_t = struct CpuStream*;
using cudaEvent_t = struct CpuEvent*;

cudaError_t cudaGetDeviceCount(int* count);
cudaError_t cudaSetDeviceFlags(unsigned flags);
cudaError_t cudaSetDevice(int device);
cudaError_t cudaDeviceReset();    // after this, copies, kernels and transforms fail until a device is set
cudaError_t cudaGetDeviceProperties(cudaDeviceProp* properties, int device);
cudaError_t cudaDeviceGetAttribute(int* value, cudaDeviceAttr attribute, int device);
cudaError_t cudaDriverGetVersion(int* version);
cudaError_t cudaRuntimeGetVersion(int* version);

cudaError_t cudaMalloc(void** pointer, size_t bytes);
cudaError_t cudaFree(void* pointer);
cudaError_t cudaMallocHost(void** pointer, size_t bytes);
cudaError_t cudaFreeHost(void* pointer);
cudaError_t cudaMemcpy(void* to, const void* from, size_t bytes, cudaMemcpyKind);
cudaError_t cudaMemcpyAsync(void* to, const void* from, size_t bytes, cudaMemcpyKind, cudaStream_t);

cudaError_t cudaStreamCreate(cudaStream_t* stream);
cudaError_t cudaStreamSynchronize(cudaStream_t);
cudaError_t cudaStreamDestroy(cudaStream_t);
cudaError_t cudaEventCreateWithFlags(cudaEvent_t* event, unsigned flags);
cudaError_t cudaEventRecord(cudaEvent_t, cudaStream_t);
cudaError_t cudaEventQuery(cudaEvent_t);
cudaError_t cudaEventDestroy(cudaEvent_t);

// The two floats must stay adjacent and in this order, since buffers of float2 are also read as
// plain floats and as FFTW's complex numbers.
struct float2 {
    float x, y;
};

enum cufftResult { CUFFT_SUCCESS = 0, CUFFT_INVALID_PLAN = 1, CUFFT_EXEC_FAILED = 6, CUFFT_INVALID_SIZE = 8 };
enum cufftType { CUFFT_C2C = 0x29, CUFFT_R2C = 0x2a, CUFFT_C2R = 0x2c };
using cufftHandle = struct CpuPlan*;

cufftResult cufftPlan1d(cufftHandle* plan, int size, cufftType type, int batch);
cufftResult cufftDestroy(cufftHandle plan);
cufftResult cufftExecR2C(cufftHandle plan, float* in, float2* out);
cufftResult cufftExecC2R(cufftHandle plan, float2* in, float* out);

struct dim3 {
    // The constructor is implicit, so that a launch can take a plain number of blocks: 32 becomes
    // a grid of 32 by 1 by 1.
    constexpr dim3(unsigned x = 1, unsigned y = 1, unsigned z = 1) : x(x), y(y), z(z) {}
    unsigned x, y, z;
};

// `launch` calls a kernel once for each block. Loops in everyIndex and Threads replace the block's threads.
extern constinit thread_local dim3 gridDim, blockIdx;
bool launchable(dim3 grid, int threads);

// Parameters and arguments are deduced separately, so that a float2* can be passed where the
// kernel takes a const float2*.
template <class... Parameters, class... Arguments>
bool launch(void (*kernel)(Parameters...), dim3 grid, int threads, cudaStream_t, Arguments... arguments)
{
    if (!launchable(grid, threads))
        return false;

    // A kernel must not launch another one on the same thread, as that would overwrite gridDim and
    // blockIdx in the middle of these loops.
    gridDim = grid;
    for (blockIdx.y = 0; blockIdx.y < grid.y; ++blockIdx.y)
        for (blockIdx.x = 0; blockIdx.x < grid.x; ++blockIdx.x)
            kernel(arguments...);
    return true;
}

template <class Work>
void everyIndex(int size, Work work)
{
    // Computed in long, because the product can exceed an int. Each block ends where the next
    // begins, so no index is lost or repeated along x: size 10 on 4 blocks gives 0 to 1, 2 to 4, 5
    // to 6 and 7 to 9.
    const int end = long(size) * (blockIdx.x + 1) / gridDim.x;
    for (int i = long(size) * blockIdx.x / gridDim.x; i < end; ++i)
        work(i);
}

template <class Registers, int Count>
class Threads {
public:
    // Runs one step for all threads before it returns, so the end of a call acts as a barrier
    // between steps. What a thread needs in a later step must be kept in its registers.
    template <class Work>
    void each(Work work)
    {
        for (int thread = 0; thread < Count; ++thread)
            work(thread, registers[thread]);
    }

private:
    Registers registers[Count];
};
