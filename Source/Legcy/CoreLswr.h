#pragma once

#include "CorePpwr.h"
#include "CoreTthh.h"

#include <deque>
#include <functional>
#include <vector>

// Listens to plug-in instances (CorePpwr): its thread calls one callback for each change that the listener
// has registered for, in order. A thread that makes a change only queues it here, and so never waits for the
// callback.
class CoreLswr : public CoreTthh {
public:
    using Callback = std::function<void(void* object, const AudioUnitEvent& event, float value)>;

    // While the queue is empty, the thread checks it once per interval.
    CoreLswr(Callback callback, double intervalSeconds);
    ~CoreLswr() override;    // waits for a running callback; drops what is still queued

    // Registers for an event. The callback gets `object` for a property, and the `sender` of aupst for a
    // parameter. Returns a CorePpwr::Result.
    int auaet(void* object, const AudioUnitEvent& event);
    // Queues a notification. Any thread may call this.
    void lsntf(void* object, const AudioUnitEvent& event, float value);

    // Moves a parameter of an instance, which tells its host; then notifies the parameter's listeners. Their
    // callbacks get `sender` as the object.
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
