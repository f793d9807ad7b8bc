#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <atomic>
#include <functional>
#include <map>

// Servers that took long to show that they aren't there: their machine is off. A session opens many
// instances: one of them waits for such a server, and for half a minute the others play without it at once.
// Who searches for a server that comes back doesn't ask here.
class SilentServers {
public:
    static SilentServers& ofProcess();

    // Connects, unless that has just been in vain. Who comes meanwhile waits for how it ends.
    bool opens(const CoreAnsx& place, const std::function<bool()>& connect);
    void answered(const CoreAnsx& place);

private:
    struct Place {
        CoreSmph trying;
        std::atomic<double> silentUntil = 0;    // seconds
    };
    Place& at(const CoreAnsx& place);

    CoreSmph lock;
    std::map<CoreAnsx, Place> places;    // they stay: setups name few
};
