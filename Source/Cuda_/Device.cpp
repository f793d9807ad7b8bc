/*
 * Wraps the runtime calls so that errors become a bool, a zero count or a null pointer. The
 * allocators here return raw pointers, which hostFloats and deviceSpectra put into owners that
 * free them with the matching function. RealPlan and StreamMark likewise own a handle, and release
 * it only if it was made.
 */
#include "Device.h"

#include <climits>
#include <cstdio>
#include <unistd.h>

static constexpr int oldestVersion = 2030;

int init_(int device)
{
    // The flags come first because they apply when the device is initialized. Only the result of
    // cudaSetDevice is returned.
    cudaSetDeviceFlags(cudaDeviceScheduleBlockingSync);
    return cudaSetDevice(device);
}

void stop_()
{
    cudaDeviceReset();
}

void devcs(int* count)
{
    *count = 0;
    if (cudaGetDeviceCount(count) != cudaSuccess)
        *count = 0;
}

bool cudav(int device, char** text)
{
    cudaDeviceProp properties{};
    // These values remain if a query fails, so a version that can't be read counts as new enough.
    int kilohertz = 0, driver = oldestVersion, runtime = oldestVersion;
    cudaGetDeviceProperties(&properties, device);
    cudaDeviceGetAttribute(&kilohertz, cudaDevAttrClockRate, device);
    cudaDriverGetVersion(&driver);
    cudaRuntimeGetVersion(&runtime);

    const int written = std::snprintf(
        *text, 256, "%s - %.0f MHz - %.0f Mb - c%i - d%i - r%i", properties.name, kilohertz / 1000.0f,
        properties.totalGlobalMem / 1024.0f / 1024.0f, oldestVersion, driver, runtime);
    return written > 0 && driver >= oldestVersion && runtime >= oldestVersion;
}

bool hmllc(void** pointer, int bytes)
{
    *pointer = nullptr;
    // A negative size would become a huge one when converted to size_t, so it is refused first.
    return bytes >= 0 && cudaMallocHost(pointer, bytes) == cudaSuccess;
}

void hfree(void* pointer)
{
    cudaFreeHost(pointer);
}

bool mallc(void** pointer, int bytes)
{
    *pointer = nullptr;
    return bytes >= 0 && cudaMalloc(pointer, bytes) == cudaSuccess;
}

void free_(void* pointer)
{
    cudaFree(pointer);
}

bool ho2de(void* device, const void* host, int bytes)
{
    // The host buffer can be reused as soon as this returns.
    return cudaMemcpy(device, host, bytes, cudaMemcpyHostToDevice) == cudaSuccess;
}

bool de2ho(void* host, const void* device, int bytes)
{
    return cudaMemcpy(host, device, bytes, cudaMemcpyDeviceToHost) == cudaSuccess;
}

bool plan_(cufftHandle* plan, int n, int direction, int batch)
{
    // Any direction but -1 and 1 gives a complex plan, which RealPlan::run can't execute.
    const cufftType type = direction == -1 ? CUFFT_R2C : direction == 1 ? CUFFT_C2R : CUFFT_C2C;
    return cufftPlan1d(plan, n, type, batch) == CUFFT_SUCCESS;
}

void dplan(cufftHandle plan)
{
    cufftDestroy(plan);
}

bool newst(cudaStream_t* stream)
{
    return cudaStreamCreate(stream) == cudaSuccess;
}
bool synch(cudaStream_t stream)
{
    return cudaStreamSynchronize(stream) == cudaSuccess;
}
void delst(cudaStream_t stream)
{
    cudaStreamDestroy(stream);
}

// Allocates memory for `count` values. Returns null on failure, also for more than INT_MAX bytes.
template <class Value>
static Value* allocate(bool (*allocator)(void**, int), long count)
{
    void* values = nullptr;
    // The allocators take an int, so the limit is INT_MAX bytes: 268435455 values of float2. A
    // count of zero also gives null.
    if (count > 0 && count <= long(INT_MAX / sizeof(Value)))
        allocator(&values, int(count * sizeof(Value)));
    return static_cast<Value*>(values);
}

HostFloats hostFloats(long count)
{
    return HostFloats(allocate<float>(hmllc, count));
}
DeviceSpectra deviceSpectra(long bins)
{
    return DeviceSpectra(allocate<float2>(mallc, bins));
}

RealPlan::~RealPlan()
{
    if (made)
        dplan(plan);
}

bool RealPlan::run(float2* from, float2* to) const
{
    // Without a plan, the handle must not reach cuFFT.
    if (!made)
        return false;
    // Real samples lie in the same float2 buffers, two to a bin, so the address of the first x
    // serves as the float pointer.
    return (direction == -1 ? cufftExecR2C(plan, &from->x, to) : cufftExecC2R(plan, from, &to->x)) ==
           CUFFT_SUCCESS;
}

StreamMark::~StreamMark()
{
    if (made)
        cudaEventDestroy(event);
}

bool StreamMark::wait(int pollMicroseconds) const
{
    cudaError_t state;
    // The mark may be noticed up to one poll interval late, about 10 ms for 10000. Any state other
    // than success or not ready ends the wait as a failure.
    while ((state = cudaEventQuery(event)) == cudaErrorNotReady)
        usleep(pollMicroseconds);
    return state == cudaSuccess;
}
