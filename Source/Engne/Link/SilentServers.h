#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <atomic>
#include <functional>
#include <map>

// Remembers for 30 seconds which servers didn't answer. So a session with many instances waits for such a
// server only once, and its instances play without the server. Any thread may call these operations.
class SilentServers {
public:
    static SilentServers& ofProcess();

    // Calls `connect` and returns its result. If an attempt fails after more than a second, returns false at
    // once for the next 30 seconds. Calls for the same place (address and port) wait for each other.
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
