/*
 * Copies the rows to the device, transforms them there in place, as a batch of several rows
 * requires, and copies them back.
 */
#include "CoreFc32.h"

#include <cstring>

CoreFc32::CoreFc32(int n, void* hostIn, void* hostOut, int direction, int batch)
    : bytes(long(batch) * (n / 2 + 1) * long(sizeof(float2))), hostIn(hostIn), hostOut(hostOut),
      device(deviceSpectra(bytes / long(sizeof(float2)))), plan(n, direction, batch)
{
}

void CoreFc32::excte()
{
    // An object that isn't valid leaves the output untouched.
    if (!isvld())
        return;
    if (!ho2de(device.get(), hostIn, int(bytes)) || !plan.run(device.get(), device.get()) ||
        !de2ho(hostOut, device.get(), int(bytes)))
        std::memset(hostOut, 0, bytes);
}
