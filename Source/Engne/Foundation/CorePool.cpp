#include "CorePool.h"

#include "CoreLog_.h"
#include "CoreXutl.h"
#include "FftInterface.h"

#include <climits>
#include <cstring>

namespace {

// The header in front of each block. Its size keeps the block aligned.
struct alignas(64) BlockHead {
    long size;
    char tag[4];
};

void raise(std::atomic<long>& highest, long value)
{
    long seen = highest;
    while (seen < value && !highest.compare_exchange_weak(seen, value))
        ;
}

void* blockOf(long size)
{
    constexpr int tries = 6;
    constexpr int pauseMilliseconds = 100;
    if (size > INT_MAX)
        return nullptr;
    for (int attempt = 0; attempt < tries; ++attempt) {
        if (attempt > 0)
            CoreXutl::sleep(pauseMilliseconds);
        if (void* block = aml8u(static_cast<int>(size)))
            return block;
    }
    return nullptr;
}

}

int CorePool::getdm(short units)
{
    constexpr int sizes[] = {8, 4, 4, 8, 1, 1, 2, 0, 8};
    return units < 0 || units > pointers ? 0 : sizes[units];
}

long CorePool::bytesOf(short units, long count)
{
    long size;
    const bool countable = !__builtin_mul_overflow(count, long{getdm(units)}, &size) && size >= 0 &&
                           size <= LONG_MAX - long{sizeof(BlockHead)};
    return countable ? size : -1;
}

void CorePool::fail(long bytes)
{
    const CoreAnsx message = CoreAnsx("Memory request failed ") + CoreAnsx(bytes);
    CoreLog_::loger(message, 0);
    throw message;
}

void* CorePool::mallc(short units, long count, const char* tag, const CoreAnsx&)
{
    const long size = bytesOf(units, count);
    void* memory = size < 0 ? nullptr : blockOf(size + sizeof(BlockHead));
    if (!memory)
        fail(size);

    raise(largestRequest, size);
    tally(size);
    auto* head = static_cast<BlockHead*>(memory);
    head->size = size;
    std::string_view(tag).copy(head->tag, sizeof head->tag);
    return std::memset(head + 1, 0, size);
}

void CorePool::free_(void* block)
{
    if (!block)
        return;
    auto* head = static_cast<BlockHead*>(block) - 1;
    tally(-head->size);
    afr8u(head);
}

void CorePool::tally(long bytes)
{
    raise(peak, allocated += bytes);
}

void CorePool::logst() const
{
    CoreLog_::debug(CoreAnsx("max mem alloc: ") + CoreAnsx(peak.load()), 0, 2);
    CoreLog_::debug(CoreAnsx("max mem reqst: ") + CoreAnsx(largestRequest.load()), 0, 2);
    CoreLog_::debug(CoreAnsx("memory alloct: ") + CoreAnsx(allocated.load()), 0, 2);
}
