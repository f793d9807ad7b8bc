#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <atomic>
#include <functional>
#include <map>

// Remembers for half a minute which servers have been silent, mostly because their machine is off. So a
// session with many instances waits for such a server only once, and the instances play without it. An
// instance that has lost its server tries again in any case. Any thread may call these operations.
class SilentServers {
public:
    static SilentServers& ofProcess();

    // Calls `connect` and returns its result. Returns false at once if an attempt that took more than a
    // second has failed within the last 30 seconds. Calls for the same place (address and port) wait for each
    // other.
    bool opens(const CoreAnsx& place, const std::function<bool()>& connect);
    void answered(const CoreAnsx& place);    // forgets that the server was silent

private:
    struct Place {
        CoreSmph trying;
        std::atomic<double> silentUntil = 0;    // no attempt before this time (steadySeconds)
    };
    Place& at(const CoreAnsx& place);

    CoreSmph lock;
    std::map<CoreAnsx, Place> places;    // places are never removed, as setups name few servers
};
