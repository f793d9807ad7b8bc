#pragma once

#include <cstdlib>

// Number of heap allocations by the present thread, in any library. Code that the audio thread runs must not
// raise it. Include this header in one file of a test program only, as it replaces malloc. The count stays 0
// under the sanitizers, which have a heap of their own.
inline thread_local constinit long allocationCount = 0;

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* __libc_memalign(size_t alignment, size_t size);

void* malloc(size_t size) noexcept
{
    ++allocationCount;
    return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) noexcept
{
    ++allocationCount;
    return __libc_calloc(count, size);
}
void* realloc(void* block, size_t size) noexcept
{
    ++allocationCount;
    return __libc_realloc(block, size);
}
void* aligned_alloc(size_t alignment, size_t size) noexcept
{
    ++allocationCount;
    return __libc_memalign(alignment, size);
}
}

#endif
