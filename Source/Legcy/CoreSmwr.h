#pragma once

#include "CoreSmph.h"

// The reader-writer lock: up to 16 readers at once, or one writer. New readers wait while a writer waits. The
// lock isn't recursive. std::shared_lock and std::unique_lock work with it through the standard names below.
class CoreSmwr {
public:
    void lckrs();                        // locks for reading
    void rlsrs() { readers.relse(); }    // releases the lock after reading
    void lckws();                        // locks for writing
    void rlsws();                        // releases the lock after writing

    void lock_shared()
    {
        LockOrder::taking(&readers, LockOrder::shared, [this] { return lckrs(), true; });
    }
    void unlock_shared()
    {
        LockOrder::releasing(&readers, LockOrder::shared, [this] { rlsrs(); });
    }
    void lock()
    {
        LockOrder::taking(&readers, LockOrder::alone, [this] { return lckws(), true; });
    }
    void unlock()
    {
        LockOrder::releasing(&readers, LockOrder::alone, [this] { rlsws(); });
    }

private:
    static constexpr int readerSlots = 16;

    CoreSmph gate;    // held by a writer until it releases the lock, and by a reader only while it enters
    CoreSmph readers{readerSlots};
};
