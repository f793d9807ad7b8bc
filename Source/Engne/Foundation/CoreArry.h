#pragma once

#include <memory>
#include <optional>
#include <utility>

// An array that owns its elements. For an index outside the array, [] returns a new default element. Changes
// to this element are lost.
template <class T>
class CoreArry {
public:
    CoreArry() = default;
    explicit CoreArry(unsigned count) { init_(count); }
    CoreArry(const CoreArry& other) { *this = other; }
    CoreArry(CoreArry&& other) noexcept { swap(other); }
    CoreArry& operator=(const CoreArry& other)
    {
        CoreArry copy(other.count);
        for (unsigned i = 0; i < other.count; ++i)
            copy.elements[i] = other.elements[i];
        swap(copy);
        return *this;
    }
    CoreArry& operator=(CoreArry&& other) noexcept
    {
        swap(other);
        return *this;
    }

    void init_(unsigned newCount)    // replaces all elements by default ones
    {
        reset();
        if (newCount > 0)
            elements = std::make_unique<T[]>(newCount);
        count = newCount;
    }
    void reset()
    {
        count = 0;
        elements.reset();
    }
    void grow_(unsigned newCount, const T& filler)    // appends copies of `filler`; never shrinks
    {
        if (newCount <= count)
            return;
        auto larger = std::make_unique<T[]>(newCount);
        for (unsigned i = 0; i < newCount; ++i)
            larger[i] = i < count ? std::move(elements[i]) : filler;
        elements = std::move(larger);
        count = newCount;
    }

    unsigned size() const { return count; }
    bool empty() const { return count == 0; }
    T* data() const { return elements.get(); }
    T* begin() const { return elements.get(); }
    T* end() const { return elements.get() + count; }

    T& operator[](long index) { return holds(index) ? elements[index] : outside(); }
    const T& operator[](long index) const { return holds(index) ? elements[index] : outside(); }
    bool holds(long index) const { return index >= 0 && index < static_cast<long>(count); }

private:
    static T& outside()
    {
        thread_local std::optional<T> fresh;
        return fresh.emplace();
    }
    void swap(CoreArry& other) noexcept
    {
        std::swap(count, other.count);
        std::swap(elements, other.elements);
    }

    unsigned count = 0;
    std::unique_ptr<T[]> elements;
};

// An array like CoreArry, except that all indices outside the array read and write one spare element.
template <class T>
class CoreArrb {
public:
    explicit CoreArrb(unsigned count = 0) : elements(count) {}

    void init_(unsigned count) { elements.init_(count); }
    void reset() { elements.reset(); }
    unsigned size() const { return elements.size(); }
    T* begin() const { return elements.begin(); }
    T* end() const { return elements.end(); }
    T& operator[](long index) { return elements.holds(index) ? elements[index] : spare; }
    const T& operator[](long index) const { return elements.holds(index) ? elements[index] : spare; }

private:
    CoreArry<T> elements;
    T spare{};
};
