#pragma once

#include <vector>

// Many property reads at once: which entries are asked for, with which context pair, and the values that come
// back.
template <class T>
class CoreArrt {
public:
    struct Entry {
        bool requested = false;
        int first = 0;
        int second = 0;
        T value{};
    };

    void init_(int count)    // makes all entries new, but only when there are more than before
    {
        if (count > size())
            entries.assign(count, Entry());
    }
    int size() const { return static_cast<int>(entries.size()); }
    Entry& operator[](int index) { return entries[index]; }
    const Entry& operator[](int index) const { return entries[index]; }
    auto begin() { return entries.begin(); }
    auto end() { return entries.end(); }

private:
    std::vector<Entry> entries;
};
