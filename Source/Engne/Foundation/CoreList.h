#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <mutex>
#include <vector>

// Returns the key that a record is sorted by: its member `key`, or the record itself if it is a text.
template <class T>
auto& keyOf(T& record)
{
    return record.key;
}
inline CoreAnsx& keyOf(CoreAnsx& text)
{
    return text;
}

// A list of records, sorted by a text key. Records with equal keys keep the order of insertion. A record
// keeps its address until it is removed. All operations lock the list, except size and []. If threads share
// the list, the caller must hold `lock` while it calls size or [], or uses a record.
template <class T>
class CoreList {
public:
    // Returns how many records have a key that equals `key` or sorts before it; -1 for an empty list.
    int bnsrc(const CoreAnsx& key) const
    {
        std::lock_guard hold(lock);
        return records.empty() ? -1 : placeAfter(key);
    }
    T* bnget(const CoreAnsx& key) const    // returns the last record with that key, or null
    {
        std::lock_guard hold(lock);
        const int index = indexOf(key);
        return index < 0 ? nullptr : records[index].get();
    }
    T* bnset(const CoreAnsx& key)    // inserts a record with that key, after those with an equal key
    {
        std::lock_guard hold(lock);
        T* record = insertAt(placeAfter(key));
        keyOf(*record) = key;
        return record;
    }
    bool bnuns(const CoreAnsx& key)    // removes the last record with that key; returns whether there was one
    {
        std::lock_guard hold(lock);
        const int index = indexOf(key);
        if (index < 0)
            return false;
        records.erase(records.begin() + index);
        return true;
    }
    // Creates an empty record at an index. It replaces the record there, or is inserted before it if `insert`
    // is true. If the index is outside the list, the new record is appended.
    T* set__(int index, bool insert)
    {
        std::lock_guard hold(lock);
        if (insert || !holds(index))
            return insertAt(index);
        records[index] = std::make_unique<T>();
        return records[index].get();
    }
    void unset(int index)    // removes the record at an index
    {
        std::lock_guard hold(lock);
        if (holds(index))
            records.erase(records.begin() + index);
    }
    void split(int index, CoreList& other)    // moves the records from `index` on to the end of `other`
    {
        std::scoped_lock hold(lock, other.lock);
        if (!holds(index))
            return;
        other.records.insert(other.records.end(), std::make_move_iterator(records.begin() + index),
                             std::make_move_iterator(records.end()));
        records.resize(index);
    }
    void clear()
    {
        std::lock_guard hold(lock);
        records.clear();
    }

    int size() const { return static_cast<int>(records.size()); }
    T* operator[](int index) const { return holds(index) ? records[index].get() : nullptr; }

    mutable CoreSmph lock;

private:
    bool holds(int index) const { return index >= 0 && index < size(); }

    int placeAfter(const CoreAnsx& key) const
    {
        const auto after =
            std::upper_bound(records.begin(), records.end(), key,
                             [](const CoreAnsx& key, auto& record) { return key < keyOf(*record); });
        return static_cast<int>(after - records.begin());
    }
    int indexOf(const CoreAnsx& key) const
    {
        const int index = placeAfter(key) - 1;
        return index >= 0 && keyOf(*records[index]) == key ? index : -1;
    }
    T* insertAt(int index)
    {
        const auto place = holds(index) ? records.begin() + index : records.end();
        return records.insert(place, std::make_unique<T>())->get();
    }

    std::vector<std::unique_ptr<T>> records;
};
