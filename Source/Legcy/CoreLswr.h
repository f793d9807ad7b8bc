#pragma once

#include "CorePpwr.h"
#include "CoreTthh.h"

#include <deque>
#include <functional>
#include <vector>

// Reports changes in plug-in instances (CorePpwr) to a callback. Changes are queued, and the listener's own
// thread calls the callback for each, in order. So a thread that makes a change never waits for the callback.
class CoreLswr : public CoreTthh {
public:
    using Callback = std::function<void(void* object, const AudioUnitEvent& event, float value)>;

    // While the queue is empty, the thread checks it once per interval.
    CoreLswr(Callback callback, double intervalSeconds);
    ~CoreLswr() override;    // waits for a running callback, and drops queued notifications

    // Registers for an event. The callback's first argument is `object`. For a parameter that aupst has set,
    // it is the `sender` given to aupst, unless that is null. Returns a CorePpwr::Result.
    int auaet(void* object, const AudioUnitEvent& event);
    // Queues a notification. Any thread may call this.
    void lsntf(void* object, const AudioUnitEvent& event, float value);

    // Sets a parameter of an instance, and notifies the host. Then notifies the parameter's listeners: their
    // callbacks receive `sender` as the object.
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
    CoreSmph queueing;    // guards `queue`; never held while the callback runs
    std::deque<Notification> queue;
    std::vector<CorePpwr*> linked;    // instances that this listener has registered with
};
