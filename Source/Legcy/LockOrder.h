#pragma once

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

// Shows the thread sanitizer when a thread takes and releases a lock. The sanitizer then reports threads that
// take the same locks in different orders, as such threads can end up waiting for each other forever. In
// other builds, these functions only call `take` and `release`.
namespace LockOrder {

enum Use : unsigned { alone = 0, shared = 1 << 3, ifFree = 1 << 4 };    // flags of the sanitizer's interface

#ifdef __SANITIZE_THREAD__
inline bool taking(void* lock, Use use, auto take)    // `take` returns whether it took the lock
{
    __tsan_mutex_pre_lock(lock, use);
    const bool taken = take();
    __tsan_mutex_post_lock(lock, taken ? use : use | __tsan_mutex_try_lock_failed, 0);
    return taken;
}
inline void releasing(void* lock, Use use, auto release)
{
    __tsan_mutex_pre_unlock(lock, use);
    release();
    __tsan_mutex_post_unlock(lock, use);
}
#else
inline bool taking(void*, Use, auto take)
{
    return take();
}
inline void releasing(void*, Use, auto release)
{
    release();
}
#endif

}
