/*
 * Carries out the device calls on the CPU. The calls share the flag deviceIsSet: cudaDeviceReset
 * clears it, cudaSetDevice sets it, and copies, transforms and launches fail while it is clear.
 * Streams and events are null handles, since no work is ever pending. A transform goes through
 * CpuPlan::run, which uses the FFTW plans that cufftPlan1d had made.
 */
#include "CpuRuntime.h"

#include <atomic>
#include <cstring>
#include <fftw3.h>
#include <memory>
#include <mutex>
#include <new>
#include <unistd.h>
#include <vector>

static constexpr std::align_val_t alignment{64};
// It starts as true, so work is accepted even before cudaSetDevice. It is atomic because threads
// may read it while another changes it.
static std::atomic<bool> deviceIsSet = true;

// A request for no bytes succeeds with a null pointer. The nothrow form turns a lack of memory
// into an error code instead of an exception.
static cudaError_t allocate(void** pointer, size_t bytes)
{
    *pointer = bytes ? operator new(bytes, alignment, std::nothrow) : nullptr;
    return *pointer || !bytes ? cudaSuccess : cudaErrorMemoryAllocation;
}

static cudaError_t release(void* pointer)
{
    // Memory from the aligned operator new must be deleted with the same alignment. Null is
    // allowed.
    operator delete(pointer, alignment);
    return cudaSuccess;
}

cudaError_t cudaGetDeviceCount(int* count)
{
    *count = 1;
    return cudaSuccess;
}

cudaError_t cudaSetDeviceFlags(unsigned)
{
    return cudaSuccess;
}

cudaError_t cudaSetDevice(int device)
{
    if (device != 0)
        return cudaErrorInvalidDevice;
    deviceIsSet = true;
    return cudaSuccess;
}

cudaError_t cudaDeviceReset()
{
    deviceIsSet = false;
    return cudaSuccess;
}

cudaError_t cudaGetDeviceProperties(cudaDeviceProp* properties, int device)
{
    if (device != 0)
        return cudaErrorInvalidDevice;
    *properties = {"Processor", size_t(sysconf(_SC_PHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE))};
    return cudaSuccess;
}

cudaError_t cudaDeviceGetAttribute(int*, cudaDeviceAttr, int)
{
    // The value isn't written, so the caller keeps its default; cudav then prints 0 MHz.
    return cudaErrorInvalidValue;
}

// Reports 2030, the lowest version that cudav accepts.
cudaError_t cudaDriverGetVersion(int* version)
{
    *version = 2030;
    return cudaSuccess;
}

cudaError_t cudaRuntimeGetVersion(int* version)
{
    return cudaDriverGetVersion(version);
}

cudaError_t cudaMalloc(void** pointer, size_t bytes)
{
    return allocate(pointer, bytes);
}
cudaError_t cudaFree(void* pointer)
{
    return release(pointer);
}
cudaError_t cudaMallocHost(void** pointer, size_t bytes)
{
    return allocate(pointer, bytes);
}
cudaError_t cudaFreeHost(void* pointer)
{
    return release(pointer);
}

cudaError_t cudaMemcpy(void* to, const void* from, size_t bytes, cudaMemcpyKind)
{
    // A null pointer is an error even if there are no bytes to copy, unlike in a plain memcpy.
    if (!deviceIsSet || !to || !from)
        return cudaErrorInvalidValue;
    std::memcpy(to, from, bytes);
    return cudaSuccess;
}

cudaError_t cudaMemcpyAsync(void* to, const void* from, size_t bytes, cudaMemcpyKind kind, cudaStream_t)
{
    return cudaMemcpy(to, from, bytes, kind);
}

cudaError_t cudaStreamCreate(cudaStream_t* stream)
{
    *stream = nullptr;
    return cudaSuccess;
}

cudaError_t cudaStreamSynchronize(cudaStream_t)
{
    return cudaSuccess;
}
cudaError_t cudaStreamDestroy(cudaStream_t)
{
    return cudaSuccess;
}

cudaError_t cudaEventCreateWithFlags(cudaEvent_t* event, unsigned)
{
    *event = nullptr;
    return cudaSuccess;
}

cudaError_t cudaEventRecord(cudaEvent_t, cudaStream_t)
{
    return cudaSuccess;
}
// The answer is never cudaErrorNotReady, so StreamMark::wait returns without sleeping.
cudaError_t cudaEventQuery(cudaEvent_t)
{
    return cudaSuccess;
}
cudaError_t cudaEventDestroy(cudaEvent_t)
{
    return cudaSuccess;
}

static std::mutex planner;    // FFTW can only make and destroy plans on one thread at a time

// The rows of a batch are transformed one after the other, by a plan for a single row.
struct CpuPlan {
    CpuPlan(int size, cufftType type, int batch) : type(type), rowBins(size / 2 + 1), batch(batch)
    {
        // Scratch space to plan with: run passes the real buffers later. FFTW lets a plan run on
        // other arrays only if they are in place or apart just as the planned ones were, hence one
        // plan for each case.
        std::vector<float2> rows(2 * rowBins);
        const std::lock_guard lock(planner);
        inPlace = rowPlan(size, rows.data(), rows.data());
        apart = rowPlan(size, rows.data(), rows.data() + rowBins);
    }

    ~CpuPlan()
    {
        const std::lock_guard lock(planner);
        fftwf_destroy_plan(inPlace);
        fftwf_destroy_plan(apart);
    }

    cufftResult run(cufftType asked, float2* in, float2* out) const
    {
        // Both pointers advance by rowBins for each row, which is the padded layout of a batch in
        // place. So several rows are refused if the buffers differ.
        if (asked != type || (in != out && batch > 1))
            return CUFFT_INVALID_PLAN;
        if (!deviceIsSet)
            return CUFFT_EXEC_FAILED;

        // No lock is needed, as FFTW may execute plans on several threads at once. The inverse
        // transform may overwrite its input, even if the output is elsewhere.
        for (int row = 0; row < batch; ++row, in += rowBins, out += rowBins) {
            if (type == CUFFT_R2C)
                fftwf_execute_dft_r2c(in == out ? inPlace : apart, &in->x, bins(out));
            else
                fftwf_execute_dft_c2r(in == out ? inPlace : apart, bins(in), &out->x);
        }
        return CUFFT_SUCCESS;
    }

private:
    fftwf_plan rowPlan(int size, float2* in, float2* out) const
    {
        // Rows needn't be aligned: for size 8 they begin 5 bins, or 40 bytes, apart. FFTW_ESTIMATE
        // plans without running trial transforms.
        constexpr unsigned flags = FFTW_ESTIMATE | FFTW_UNALIGNED;
        return type == CUFFT_R2C ? fftwf_plan_dft_r2c_1d(size, &in->x, bins(out), flags)
                                 : fftwf_plan_dft_c2r_1d(size, bins(in), &out->x, flags);
    }

    // Both types are a pair of floats, the real part first.
    static fftwf_complex* bins(float2* row) { return reinterpret_cast<fftwf_complex*>(row); }

    const cufftType type;
    const int rowBins, batch;
    fftwf_plan inPlace, apart;
};

// The caller owns the handle until it is passed to cufftDestroy.
cufftResult cufftPlan1d(cufftHandle* plan, int size, cufftType type, int batch)
{
    if (size < 1 || batch < 1)
        return CUFFT_INVALID_SIZE;
    *plan = std::make_unique<CpuPlan>(size, type, batch).release();
    return CUFFT_SUCCESS;
}

cufftResult cufftDestroy(cufftHandle plan)
{
    const std::unique_ptr<CpuPlan> last(plan);
    return CUFFT_SUCCESS;
}

cufftResult cufftExecR2C(cufftHandle plan, float* in, float2* out)
{
    return plan->run(CUFFT_R2C, reinterpret_cast<float2*>(in), out);
}

cufftResult cufftExecC2R(cufftHandle plan, float2* in, float* out)
{
    return plan->run(CUFFT_C2R, in, reinterpret_cast<float2*>(out));
}

// Each thread has its own copy, so launches on different threads don't disturb each other's block
// position.
constinit thread_local dim3 gridDim, blockIdx;

// The grid's width must not be zero, because everyIndex divides by it.
bool launchable(dim3 grid, int threads)
{
    return deviceIsSet && grid.x > 0 && grid.y > 0 && grid.y <= 65535 && threads > 0 && threads <= 1024;
}
