#pragma once

#include "CoreSmph.h"

// The reader-writer lock: up to 16 readers at once, or one writer. A waiting writer holds back new readers.
// Not re-entrant. std::shared_lock and std::unique_lock hold it through the standard names below.
class CoreSmwr {
public:
    void lckrs();
    void rlsrs() { readers.relse(); }
    void lckws();
    void rlsws();

    void lock_shared() { lckrs(); }
    void unlock_shared() { rlsrs(); }
    void lock() { lckws(); }
    void unlock() { rlsws(); }

private:
    static constexpr int readerSlots = 16;

    CoreSmph gate;    // a writer keeps it; a reader only passes through
    CoreSmph readers{readerSlots};
};
