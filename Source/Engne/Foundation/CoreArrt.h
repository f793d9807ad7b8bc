#pragma once

#include <vector>

// A table to read one property for many indexes at once. The caller marks the entries that it requests, and
// sets `first` to the entry's own index and `second` to -1. The engine fills in the values.
template <class T>
class CoreArrt {
public:
    struct Entry {
        bool requested = false;
        int first = 0;
        int second = 0;
        T value{};
    };

    void init_(int count)    // replaces the entries by `count` new ones if there are fewer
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
