#pragma once

#include "CoreQueq.h"
#include "CoreTthh.h"

#include <malloc.h>
#include <mutex>

// Returns free memory to the system. Only one thread does so at a time: otherwise, two threads could
// initialize the allocator at once.
inline void giveBackFreeMemory()
{
    static std::mutex trimming;
    const std::lock_guard hold(trimming);
    malloc_trim(0);
}

// Destroys objects on a thread of its own, as some destructors wait until many threads have ended. Then
// returns the free memory to the system: the C library alone would keep it.
template <class T>
class CoreDfsm : public CoreTthh {
public:
    CoreDfsm() : CoreTthh(true) { Resume(); }
    ~CoreDfsm() override    // waits until all objects are destroyed
    {
        Terminate();
        waiting.relse();
        WaitFor();
    }

    void add__(CoreSptr<T>& item)    // moves the object from `item` into the queue
    {
        queue.push_(std::move(item));
        item.reset();
        waiting.relse();
    }

private:
    void Execute() override
    {
        for (CoreSptr<T> last;; giveBackFreeMemory()) {
            waiting.locks();
            if (!queue.pop__(last) && terminated)
                return;
            last.reset();
        }
    }

    CoreQueq<T> queue;
    CoreSmph waiting{0};    // semaphore that counts the objects in the queue
};
