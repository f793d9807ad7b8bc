#pragma once

#include "Device.h"

// Transforms a batch of real rows from host memory to host memory, through a device buffer of its own. The
// two host buffers belong to the caller, and may be the same. Each row of n samples takes the room of
// n / 2 + 1 bins.
class CoreFc32 {
public:
    CoreFc32(int n, void* hostIn, void* hostOut, int direction, int batch);

    bool isvld() const { return device && plan.isvld(); }
    void excte();    // transforms the batch; the output is zero if the device fails

private:
    const long bytes;
    void* const hostIn;
    void* const hostOut;
    const DeviceSpectra device;
    const RealPlan plan;
};
