#include "CoreDspc.h"

#include <mutex>

void CoreDspc::addms(const CoreMslc& message)
{
    std::lock_guard hold(lock);
    if (messages.size() == longest)
        messages.pop_front();
    messages.push_back(message);
}

bool CoreDspc::getms(int16_t kind, CoreMslc& message, bool all, int32_t index)
{
    std::lock_guard hold(lock);
    bool found = false;
    for (auto next = messages.begin(); next != messages.end() && (all || !found);) {
        if (next->kind != kind || (index >= 0 && next->index != index)) {
            ++next;
            continue;
        }
        message = *next;
        found = true;
        next = messages.erase(next);
    }
    return found;
}

void CoreDspc::clrms(int16_t kind, int count)
{
    std::lock_guard hold(lock);
    for (auto next = messages.end(); next != messages.begin();) {
        --next;
        if (next->kind != kind)
            continue;
        next = messages.erase(next);
        if (--count == 0)
            return;
    }
}
