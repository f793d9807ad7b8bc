#pragma once

#include <vector>

// A growable list of pointers. It doesn't own the objects that they point to.
template <class T = void>
class CoreTlst {
public:
    void Add(T* item) { items.push_back(item); }
    void Add(T* item, int position)    // inserts; appends if the position is outside the list
    {
        if (position < 0 || position >= size())
            items.push_back(item);
        else
            items.insert(items.begin() + position, item);
    }
    void Delete(int index)    // removes an item; ignores an index outside the list
    {
        if (index >= 0 && index < size())
            items.erase(items.begin() + index);
    }
    void Clear() { items.clear(); }
    void grow_(int count) { items.resize(count); }    // sets the length; new items are null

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
