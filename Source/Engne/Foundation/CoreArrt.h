#pragma once

#include <vector>

// A table to read one property for many indexes at once. Entry i has the value for index i. To request this
// value, the caller sets `requested` to true, `first` to i, and `second` to -1.
template <class T>
class CoreArrt {
public:
    struct Entry {
        bool requested = false;
        int first = 0;
        int second = 0;
        T value{};
    };

    void init_(int count)    // if there are fewer than `count` entries, replaces them by `count` new ones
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
