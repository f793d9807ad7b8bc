#pragma once

#include <vector>

// A table to read one property with many contexts at once: the caller marks the entries that it requests and
// sets their contexts (CoreBnst), and the engine fills in the values.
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
