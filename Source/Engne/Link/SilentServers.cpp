#include "SilentServers.h"

#include "Clock.h"

#include <mutex>

SilentServers& SilentServers::ofProcess()
{
    static SilentServers servers;
    return servers;
}

SilentServers::Place& SilentServers::at(const CoreAnsx& place)
{
    std::lock_guard hold(lock);
    return places[place];
}

bool SilentServers::opens(const CoreAnsx& name, const std::function<bool()>& connect)
{
    constexpr double longSeconds = 1, rememberedSeconds = 30;
    Place& place = at(name);
    std::lock_guard hold(place.trying);
    const double start = steadySeconds();
    if (start < place.silentUntil)
        return false;
    const bool connected = connect();
    if (const double end = steadySeconds(); !connected && end - start > longSeconds)
        place.silentUntil = end + rememberedSeconds;
    return connected;
}

void SilentServers::answered(const CoreAnsx& name)
{
    std::lock_guard hold(lock);
    if (const auto place = places.find(name); place != places.end())
        place->second.silentUntil = 0;
}
