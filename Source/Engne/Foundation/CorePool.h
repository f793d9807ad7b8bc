#pragma once

#include "CoreAnsx.h"

#include <atomic>

// A memory pool: allocates and frees large buffers, and counts their bytes. Blocks are zeroed, and aligned
// for the kernels. Thread-safe, but the audio thread must not use it: a failed request is repeated for half a
// second.
class CorePool {
public:
    // Units for the length of a request. getdm returns the size of a unit in bytes.
    enum iCunits : short { doubles, floats, ints, longs, chars, bytes, shorts, nothing, pointers };
    static int getdm(short units);

    CorePool() = default;
    virtual ~CorePool() = default;
    CorePool(const CorePool&) = delete;
    CorePool& operator=(const CorePool&) = delete;

    // Allocates `count` units. The four characters of `tag` are stored before the block, to identify it in a
    // memory dump. `requester` is ignored. Throws "Memory request failed " and the number of bytes if there
    // is no memory.
    virtual void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {});
    virtual void free_(void* block);    // frees a block, or does nothing for null

    void tally(long bytes);    // counts bytes allocated elsewhere; `bytes` is negative when they are freed
    long getma() const { return allocated; }    // returns the bytes in use
    long getxa() const { return peak; }         // returns the most bytes that were ever in use
    void logst() const;                         // logs the bytes in use, their peak, and the largest request

protected:
    static long bytesOf(short units, long count);    // returns -1 if the size is too large
    [[noreturn]] static void fail(long bytes);

private:
    std::atomic<long> allocated = 0;
    std::atomic<long> peak = 0;
    std::atomic<long> largestRequest = 0;
};
