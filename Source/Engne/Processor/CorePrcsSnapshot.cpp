#include "CorePrcsProperties.h"

// Panels and hosts read properties all the time, but a Detour or a Saving can hold settingsLock for long,
// such as while a program loads. Meanwhile, readers get a snapshot that was taken at its start.

void CorePrcs::publishSnapshot()
{
    const auto snapshot = std::make_shared<Snapshot>();
    Properties::bools().record(*this, *snapshot);
    Properties::shorts().record(*this, *snapshot);
    Properties::ints().record(*this, *snapshot);
    Properties::longs().record(*this, *snapshot);
    Properties::doubles().record(*this, *snapshot);
    Properties::texts().record(*this, *snapshot);
    std::lock_guard hold(snapshotLock);
    published = snapshot;
}

CoreSptr<const CorePrcs::Snapshot> CorePrcs::withdrawSnapshot()
{
    std::lock_guard hold(snapshotLock);
    return std::exchange(published, nullptr);
}

// Returns settingsLock, locked. During a Detour or a Saving, which can hold this lock for long, sets
// `snapshot` instead, and returns no lock.
std::unique_lock<CoreSmph> CorePrcs::lockSettings(CoreSptr<const Snapshot>& snapshot)
{
    constexpr std::chrono::milliseconds shortly(1);
    for (;;) {
        {
            std::lock_guard hold(snapshotLock);
            if (published) {
                snapshot = published;
                return {};
            }
        }
        if (std::unique_lock hold(settingsLock, shortly); hold)
            return hold;
    }
}
