#pragma once

#include "Runtime.h"

#include <memory>

// The way of the rest of the bridge to the device. Every function that can fail answers whether it worked.

int init_(int device);    // makes the device current; 0 when that worked
void stop_();             // gives it up, with all that it held
void devcs(int* count);
bool cudav(int device, char** text);    // describes it in 256 bytes; false when its driver is too old

bool hmllc(void** pointer, int bytes);    // page-locked host memory: it can be copied while the host goes on
void hfree(void* pointer);
bool mallc(void** pointer, int bytes);    // device memory
void free_(void* pointer);
bool ho2de(void* device, const void* host, int bytes);
bool de2ho(void* host, const void* device, int bytes);

bool plan_(cufftHandle* plan, int n, int direction, int batch);
void dplan(cufftHandle plan);

bool newst(cudaStream_t* stream);
bool synch(cudaStream_t stream);
void delst(cudaStream_t stream);

template <auto Release>
struct ReleasedBy {
    void operator()(auto* pointer) const { Release(pointer); }
};
using HostFloats = std::unique_ptr<float[], ReleasedBy<hfree>>;
using DeviceSpectra = std::unique_ptr<float2[], ReleasedBy<free_>>;

HostFloats hostFloats(long count);    // none when there is no room
DeviceSpectra deviceSpectra(long bins);

// Transforms a batch of real rows on the device, each in the room of its n / 2 + 1 bins, and scales nothing.
// Direction -1 goes to the spectra, 1 comes back.
class RealPlan {
public:
    RealPlan(int n, int direction, int batch) : direction(direction), made(plan_(&plan, n, direction, batch))
    {
    }
    ~RealPlan();
    RealPlan(const RealPlan&) = delete;
    RealPlan& operator=(const RealPlan&) = delete;

    bool isvld() const { return made; }
    bool run(float2* from, float2* to) const;    // a batch is transformed in place, a single row can move

private:
    cufftHandle plan{};
    const int direction;
    const bool made;
};

// A mark among the work queued on a stream, that the host can wait for. One that was never set is no wait.
class StreamMark {
public:
    StreamMark() : made(cudaEventCreateWithFlags(&event, cudaEventBlockingSync) == cudaSuccess) {}
    ~StreamMark();
    StreamMark(const StreamMark&) = delete;
    StreamMark& operator=(const StreamMark&) = delete;

    bool isvld() const { return made; }
    bool set(cudaStream_t stream) { return cudaEventRecord(event, stream) == cudaSuccess; }
    bool wait(int pollMicroseconds) const;    // for all work before it; false when the device failed

private:
    cudaEvent_t event{};
    const bool made;
};
