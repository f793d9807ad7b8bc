#pragma once

#include "CoreQueq.h"

#include <algorithm>

// A queue of records with keys, of which only the newest of each key counts. They come out in the order in
// which their keys came in.
template <class T>
class CoreQuex : public CoreQueq<T> {
public:
    bool popls(CoreSptr<T>& next)    // false when there is none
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
