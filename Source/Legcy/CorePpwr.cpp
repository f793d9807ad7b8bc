#include "CorePpwr.h"

#include "CoreLswr.h"

#include <algorithm>
#include <mutex>

int CorePpwr::wsprp(int id, int scope, int element, const void* data, unsigned size)
{
    std::lock_guard hold(accessing);
    return stprp(id, scope, element, data, size);
}

int CorePpwr::wgprp(int id, int scope, int element, void* data, unsigned* size)
{
    std::lock_guard hold(accessing);
    unsigned wholeSize = 0;
    bool writable = false;
    int result = gtpri(id, scope, element, wholeSize, writable);
    if (unsigned copied = 0; data && result == done)
        result = gtprp(id, scope, element, data, wholeSize, copied);
    if (size)
        *size = wholeSize;
    return result;
}

int CorePpwr::wgprp(int id, int scope, int element, void* data, unsigned room, unsigned& copied)
{
    std::lock_guard hold(accessing);
    copied = 0;
    return gtprp(id, scope, element, data, room, copied);
}

void CorePpwr::prchg(int id, int, int)
{
    std::lock_guard hold(registering);
    announce(properties, id, nullptr, 0);
}

void CorePpwr::stpri(int id, float value, void* sender)
{
    stpar(id, value);

    std::lock_guard hold(registering);
    announce(parameters, id, sender, value);
}

// Notifies the listeners registered for `id`. Their callbacks get `sender`, or if that is null, the
// registered object.
void CorePpwr::announce(const std::vector<Registration>& registrations, int id, void* sender, float value)
{
    for (const Registration& registration : registrations)
        if (registration.event.id == id)
            registration.listener->lsntf(sender ? sender : registration.object, registration.event, value);
}

int CorePpwr::auaet(CoreLswr* listener, void* object, const AudioUnitEvent& event, bool parameter)
{
    std::lock_guard hold(registering);
    (parameter ? parameters : properties).push_back({listener, object, event});
    return done;
}

void CorePpwr::unlnk(CoreLswr* listener)
{
    const auto itsOwn = [&](const Registration& registration) { return registration.listener == listener; };

    std::lock_guard hold(registering);
    std::erase_if(properties, itsOwn);
    std::erase_if(parameters, itsOwn);
}
