#pragma once

#include "CorePpwr.h"
#include "CoreTthh.h"

#include <deque>
#include <functional>
#include <vector>

// A listener: a thread that tells one callback what changed, in the order in which it changed. Whoever
// causes a change only adds it to the queue here, and so never waits for the callback.
class CoreLswr : public CoreTthh {
public:
    using Callback = std::function<void(void* object, const AudioUnitEvent& event, float value)>;

    CoreLswr(Callback callback, double intervalSeconds);
    ~CoreLswr() override;    // waits for a callback that runs; what is still queued is dropped

    int auaet(void* object, const AudioUnitEvent& event);                  // registers with the event's unit
    void lsntf(void* object, const AudioUnitEvent& event, float value);    // queues a notification

    // Moves a parameter: the instance applies it and tells its host, then listeners hear of it.
    static int aupst(void* sender, const AudioUnitParameter& parameter, float value);

private:
    struct Notification {
        void* object;
        AudioUnitEvent event;
        float value;
    };

    void Execute() override;
    bool deliverOldest();

    const int periodMilliseconds;
    const Callback callback;
    CoreSmph queueing;    // guards the queue, never held while the callback runs
    std::deque<Notification> queue;
    std::vector<CorePpwr*> linked;
};
