#include "CoreLswr.h"

#include <algorithm>
#include <chrono>
#include <mutex>

CoreLswr::CoreLswr(Callback callback, double intervalSeconds)
    : CoreTthh(true), periodMilliseconds(static_cast<int>(intervalSeconds * 1000)),
      callback(std::move(callback))
{
    Resume();
}

CoreLswr::~CoreLswr()
{
    Terminate();
    WaitFor();
    for (CorePpwr* unit : linked)
        unit->unlnk(this);
}

int CoreLswr::auaet(void* object, const AudioUnitEvent& event)
{
    if (!event.unit || event.type > AudioUnitEvent::propertyChange)
        return CorePpwr::notServed;
    if (std::find(linked.begin(), linked.end(), event.unit) == linked.end())
        linked.push_back(event.unit);
    return event.unit->auaet(this, object, event, event.type != AudioUnitEvent::propertyChange);
}

void CoreLswr::lsntf(void* object, const AudioUnitEvent& event, float value)
{
    std::lock_guard hold(queueing);
    queue.push_back({object, event, value});
}

int CoreLswr::aupst(void* sender, const AudioUnitParameter& parameter, float value)
{
    parameter.unit->stpri(parameter.id, value, sender);
    return CorePpwr::done;
}

void CoreLswr::Execute()
{
    while (!terminated)
        if (!deliverOldest())
            std::this_thread::sleep_for(std::chrono::milliseconds(periodMilliseconds));
}

bool CoreLswr::deliverOldest()
{
    std::unique_lock hold(queueing);
    if (queue.empty())
        return false;
    const Notification oldest = queue.front();
    queue.pop_front();
    hold.unlock();

    callback(oldest.object, oldest.event, oldest.value);
    return true;
}
