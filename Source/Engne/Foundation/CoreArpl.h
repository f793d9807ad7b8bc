#pragma once

#include "CorePool.h"
#include "CoreSptr.h"

#include <utility>

// An array that allocates its memory from a pool.
template <class T>
class CoreArpl {
public:
    CoreArpl() = default;
    ~CoreArpl() { reset(); }
    CoreArpl(CoreArpl&& other) noexcept { *this = std::move(other); }
    CoreArpl& operator=(CoreArpl&& other) noexcept
    {
        std::swap(pool, other.pool);
        std::swap(elements, other.elements);
        std::swap(count, other.count);
        return *this;
    }

    // Allocates a new array of `length` units. If no unit has the size of T, pass CorePool::bytes, and the
    // array's size in bytes as `length`.
    void init_(CoreSptr<CorePool> from, short units, long length, const char* tag,
               const CoreAnsx& requester = {})
    {
        reset();
        if (length <= 0)
            return;
        elements = static_cast<T*>(from->mallc(units, length, tag, requester));
        pool = std::move(from);
        count = static_cast<int>(length * CorePool::getdm(units) / long{sizeof(T)});
    }
    void reset()
    {
        if (pool)
            pool->free_(elements);
        pool.reset();
        elements = nullptr;
        count = 0;
    }

    int size() const { return count; }
    T* data() const { return elements; }
    T* begin() const { return elements; }
    T* end() const { return elements + count; }
    T& operator[](long index) const { return elements[index]; }

private:
    CoreSptr<CorePool> pool;
    T* elements = nullptr;
    int count = 0;
};

// A shared pool array. Copies refer to the same memory, which is freed with the last copy.
template <class T>
class CoreArsp {
public:
    void init_(CoreSptr<CorePool> pool, short units, long length, const char* tag,
               const CoreAnsx& requester = {})
    {
        auto fresh = std::make_shared<CoreArpl<T>>();
        fresh->init_(std::move(pool), units, length, tag, requester);
        block = std::move(fresh);
    }
    void reset() { block.reset(); }

    int size() const { return block ? block->size() : 0; }
    T* data() const { return block ? block->data() : nullptr; }
    T& operator[](long index) const { return (*block)[index]; }

private:
    CoreSptr<CoreArpl<T>> block;
};

// A pool array that is reallocated only when its length changes.
template <class T>
class CoreBufr {
public:
    void init_(const CoreSptr<CorePool>& pool, int length)
    {
        if (length > 0 && length != elements.size())
            elements.init_(pool, CorePool::bytes, length * int{sizeof(T)}, "BUFR");
    }
    int size() const { return elements.size(); }
    T* data() const { return elements.data(); }
    T& operator[](long index) const { return elements[index]; }

private:
    CoreArpl<T> elements;
};
