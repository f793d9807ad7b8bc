#pragma once

#include "CoreAnsx.h"

#include <atomic>

// The memory pool: every large buffer comes from one and goes back to it. Blocks are zeroed and aligned for
// the kernels. Any thread may use it, but never the audio thread: a failed request is tried again for half a
// second.
class CorePool {
public:
    // What a request counts in, and the bytes of one.
    enum iCunits : short { doubles, floats, ints, longs, chars, bytes, shorts, nothing, pointers };
    static int getdm(short units);

    CorePool() = default;
    virtual ~CorePool() = default;
    CorePool(const CorePool&) = delete;
    CorePool& operator=(const CorePool&) = delete;

    // The tag has four characters and stands before the block, for whoever reads a memory dump.
    // Throws "Memory request failed " and the byte count when there is no memory.
    virtual void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {});
    virtual void free_(void* block);    // null is fine

    void tally(long bytes);                     // that somebody takes elsewhere, or gives back
    long getma() const { return allocated; }    // bytes in use now
    long getxa() const { return peak; }         // the most that was in use at one time
    void logst() const;

protected:
    static long bytesOf(short units, long count);    // −1 when there can't be so many
    [[noreturn]] static void fail(long bytes);

private:
    std::atomic<long> allocated = 0;
    std::atomic<long> peak = 0;
    std::atomic<long> largestRequest = 0;
};
