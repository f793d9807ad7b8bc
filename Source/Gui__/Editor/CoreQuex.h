#pragma once

#include "CoreQueq.h"

#include <algorithm>

// A queue of records with keys. A new record replaces an older one with the same key, and takes its place in
// the queue.
template <class T>
class CoreQuex : public CoreQueq<T> {
public:
    bool popls(CoreSptr<T>& next)    // takes out the next record; returns false if the queue is empty
    {
        std::lock_guard hold(this->lock);
        auto& items = this->items;
        if (items.empty())
            return false;
        const auto sameKey = [key = items.front()->key](const auto& item) { return item->key == key; };
        next = *std::find_if(items.rbegin(), items.rend(), sameKey);
        std::erase_if(items, sameKey);
        return true;
    }
};
