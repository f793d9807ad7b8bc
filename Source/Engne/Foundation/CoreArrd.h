#pragma once

#include <memory>
#include <vector>

// An array that grows to any index that is accessed. Its elements keep their addresses.
template <class T>
class CoreArrd {
public:
    T& operator[](unsigned index)
    {
        while (elements.size() <= index)
            elements.push_back(std::make_unique<T>());
        return *elements[index];
    }
    void reset() { elements.clear(); }
    unsigned size() const { return static_cast<unsigned>(elements.size()); }

private:
    std::vector<std::unique_ptr<T>> elements;
};
