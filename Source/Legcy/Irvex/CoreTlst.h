#pragma once

#include <vector>

// A growable list of pointers that owns none of what they point to.
template <class T = void>
class CoreTlst {
public:
    void Add(T* item) { items.push_back(item); }
    void Add(T* item, int position)    // appends for -1 or a position past the end
    {
        if (position < 0 || position >= size())
            items.push_back(item);
        else
            items.insert(items.begin() + position, item);
    }
    void Delete(int index)    // closes the gap; nothing happens outside the list
    {
        if (index >= 0 && index < size())
            items.erase(items.begin() + index);
    }
    void Clear() { items.clear(); }
    void grow_(int count) { items.resize(count); }    // the new places hold null

    int size() const { return static_cast<int>(items.size()); }
    bool empty() const { return items.empty(); }
    T*& operator[](int index) { return items[index]; }
    T* operator[](int index) const { return items[index]; }
    auto begin() { return items.begin(); }
    auto end() { return items.end(); }
    auto begin() const { return items.begin(); }
    auto end() const { return items.end(); }

private:
    std::vector<T*> items;
};
