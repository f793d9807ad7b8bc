#pragma once

#include "CoreSmph.h"
#include "CoreSptr.h"

#include <deque>
#include <mutex>

// A first-in-first-out queue between threads.
template <class T>
class CoreQueq {
public:
    void push_(CoreSptr<T> item)
    {
        std::lock_guard hold(lock);
        items.push_back(std::move(item));
    }
    bool pop__(CoreSptr<T>& oldest)
    {
        std::lock_guard hold(lock);
        if (items.empty())
            return false;
        oldest = std::move(items.front());
        items.pop_front();
        return true;
    }

protected:
    std::deque<CoreSptr<T>> items;
    CoreSmph lock;
};
