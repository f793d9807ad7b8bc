#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>
#include <mutex>

// A map for many records, ordered by their text key; a key may stand more than once.
// Every operation takes the map's lock; who walks through `records`, or keeps one, holds `lock` meanwhile.
template <class T>
class CoreOo2w {
public:
    T* bnget(const CoreAnsx& key)    // a record with that key, or null
    {
        std::lock_guard hold(lock);
        const auto found = records.find(key);
        return found == records.end() ? nullptr : &found->second;
    }
    T* bnset(const CoreAnsx& key)    // a new record, beside any that have the key already
    {
        std::lock_guard hold(lock);
        return &records.emplace(key, T())->second;
    }
    bool bnuns(const CoreAnsx& key)    // removes one record with that key
    {
        std::lock_guard hold(lock);
        const auto found = records.find(key);
        if (found == records.end())
            return false;
        records.erase(found);
        return true;
    }
    void clear()
    {
        std::lock_guard hold(lock);
        records.clear();
    }

    std::multimap<CoreAnsx, T> records;
    CoreSmph lock;
};
