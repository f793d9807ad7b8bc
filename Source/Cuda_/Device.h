#pragma once

#include "Runtime.h"

#include <memory>

// Access to the device for the rest of the bridge. Functions of type bool return whether they succeeded.

int init_(int device);     // makes the device current; returns 0 on success
void stop_();              // resets the device
void devcs(int* count);    // counts the devices
// Writes a description of a device into 256 bytes; returns false if the driver or the runtime is too old.
bool cudav(int device, char** text);

// Allocates page-locked host memory, which the device can copy while the CPU continues.
bool hmllc(void** pointer, int bytes);
void hfree(void* pointer);                                // frees host memory
bool mallc(void** pointer, int bytes);                    // allocates device memory
void free_(void* pointer);                                // frees device memory
bool ho2de(void* device, const void* host, int bytes);    // copies to the device
bool de2ho(void* host, const void* device, int bytes);    // copies from the device

bool plan_(cufftHandle* plan, int n, int direction, int batch);    // makes a plan: see RealPlan
void dplan(cufftHandle plan);                                      // deletes a plan

bool newst(cudaStream_t* stream);    // makes a stream
bool synch(cudaStream_t stream);     // waits for all work on the stream
void delst(cudaStream_t stream);     // deletes a stream

template <auto Release>
struct ReleasedBy {
    void operator()(auto* pointer) const { Release(pointer); }
};
using HostFloats = std::unique_ptr<float[], ReleasedBy<hfree>>;
using DeviceSpectra = std::unique_ptr<float2[], ReleasedBy<free_>>;

HostFloats hostFloats(long count);         // allocates host memory; returns null on failure
DeviceSpectra deviceSpectra(long bins);    // allocates device memory; returns null on failure

// Transforms a batch of rows on the device, without scaling. Direction -1 transforms n real samples to
// n / 2 + 1 complex bins, and 1 transforms them back. The rows begin n / 2 + 1 bins apart.
class RealPlan {
public:
    RealPlan(int n, int direction, int batch) : direction(direction), made(plan_(&plan, n, direction, batch))
    {
    }
    ~RealPlan();
    RealPlan(const RealPlan&) = delete;
    RealPlan& operator=(const RealPlan&) = delete;

    bool isvld() const { return made; }
    // Transforms the rows of a batch. If there is more than one, `from` and `to` must be the same.
    bool run(float2* from, float2* to) const;

private:
    cufftHandle plan{};
    const int direction;
    const bool made;
};

// Marks a point in a stream's queue of work, so that the host can wait until the device has reached it. If no
// point was marked, waiting ends at once.
class StreamMark {
public:
    StreamMark() : made(cudaEventCreateWithFlags(&event, cudaEventBlockingSync) == cudaSuccess) {}
    ~StreamMark();
    StreamMark(const StreamMark&) = delete;
    StreamMark& operator=(const StreamMark&) = delete;

    bool isvld() const { return made; }
    bool set(cudaStream_t stream) { return cudaEventRecord(event, stream) == cudaSuccess; }
    // Waits for all work before the mark. Returns false if the device failed.
    bool wait(int pollMicroseconds) const;

private:
    cudaEvent_t event{};
    const bool made;
};
