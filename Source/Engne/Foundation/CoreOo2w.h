#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>
#include <mutex>

// A map of records, sorted by a text key. Several records can have the same key. All operations lock the map.
// The caller must hold `lock` while it reads `records` or uses a record.
template <class T>
class CoreOo2w {
public:
    T* bnget(const CoreAnsx& key)    // returns a record with that key, or null
    {
        std::lock_guard hold(lock);
        const auto found = records.find(key);
        return found == records.end() ? nullptr : &found->second;
    }
    T* bnset(const CoreAnsx& key)    // inserts a record, also if others have the same key
    {
        std::lock_guard hold(lock);
        return &records.emplace(key, T())->second;
    }
    bool bnuns(const CoreAnsx& key)    // removes a record with that key; returns whether there was one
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
