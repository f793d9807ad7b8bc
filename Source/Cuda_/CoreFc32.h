#pragma once

#include "Device.h"

// Transforms a batch of rows on the device, from `hostIn` to `hostOut`, which may be the same buffer. Each
// row of n real samples needs room for the n / 2 + 1 complex bins of its spectrum.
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
