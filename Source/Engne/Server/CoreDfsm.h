#pragma once

#include "CoreQueq.h"
#include "CoreTthh.h"

// Lets go of things on a thread of its own: what ends many threads and waits for them must not hold up who
// dropped it.
template <class T>
class CoreDfsm : public CoreTthh {
public:
    CoreDfsm() : CoreTthh(true) { Resume(); }
    ~CoreDfsm() override    // when all have gone
    {
        Terminate();
        waiting.relse();
        WaitFor();
    }

    void add__(CoreSptr<T>& item)    // leaves the holder empty
    {
        queue.push_(std::move(item));
        item.reset();
        waiting.relse();
    }

private:
    void Execute() override
    {
        for (CoreSptr<T> last;; last.reset()) {
            waiting.locks();
            if (!queue.pop__(last) && terminated)
                return;
        }
    }

    CoreQueq<T> queue;
    CoreSmph waiting{0};    // a permit for each
};
