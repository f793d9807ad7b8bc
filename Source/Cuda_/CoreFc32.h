#pragma once

#include "Device.h"

// A batch of real FFTs from host memory to host memory, by way of a device buffer of its own. The two host
// buffers are the caller's, page-locked, and may be one: each row of n samples has the room of n / 2 + 1
// bins.
class CoreFc32 {
public:
    CoreFc32(int n, void* hostIn, void* hostOut, int direction, int batch);

    bool isvld() const { return device && plan.isvld(); }
    void excte();    // one run; the output is zero when the device fails

private:
    const long bytes;
    void* const hostIn;
    void* const hostOut;
    const DeviceSpectra device;
    const RealPlan plan;
};
