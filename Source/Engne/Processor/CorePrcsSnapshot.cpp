#include "CorePrcsProperties.h"

// Panels and hosts ask all the time for what they show. A Detour keeps the settings for as long as a program
// takes to load, so they are answered as it has found things.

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

// Without the lock there is a snapshot: what holds up the settings for longer publishes one.
std::unique_lock<CoreSmph> CorePrcs::lockSettings(CoreSptr<const Snapshot>& snapshot)
{
    constexpr int shortly = 1;    // millisecond
    for (;;) {
        {
            std::lock_guard hold(snapshotLock);
            if (published) {
                snapshot = published;
                return {};
            }
        }
        if (settingsLock.locks(shortly))
            return {settingsLock, std::adopt_lock};
    }
}
