#include "Allocations.h"

#include <cstddef>
#include <cstdlib>
#include <new>

int allocationsLeft = -1;

static void* allocate(size_t bytes, size_t alignment)
{
    if (allocationsLeft >= 0 && allocationsLeft-- == 0)
        return nullptr;
    return std::aligned_alloc(alignment, (bytes + alignment - 1) / alignment * alignment);
}

void* operator new(size_t bytes)
{
    if (void* const pointer = allocate(bytes ? bytes : 1, alignof(std::max_align_t)))
        return pointer;
    throw std::bad_alloc();
}
void* operator new(size_t bytes, std::align_val_t alignment, const std::nothrow_t&) noexcept
{
    return allocate(bytes, size_t(alignment));
}
void operator delete(void* pointer) noexcept
{
    std::free(pointer);
}
void operator delete(void* pointer, size_t) noexcept
{
    std::free(pointer);
}
void operator delete(void* pointer, std::align_val_t) noexcept
{
    std::free(pointer);
}
