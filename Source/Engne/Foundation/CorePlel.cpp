#include "CorePlel.h"

#include <mutex>

CoreSptr<void> CorePlel::shared(CoreSptr<void> fresh, long bytes, const CoreAnsx& key, const void* owner,
                                Equals equal)
{
    std::lock_guard hold(lock);
    if (elements.size() >= cleanAt) {
        std::erase_if(elements, [](const auto& entry) { return entry.second.element.expired(); });
        cleanAt = 2 * elements.size() + 1000;
    }

    for (auto [entry, end] = elements.equal_range(key); entry != end; ++entry)
        if (entry->second.owner != owner)
            if (CoreSptr<void> known = entry->second.element.lock(); known && equal(known.get(), fresh.get()))
                return known;

    elements.emplace(key, Element{fresh, bytes, owner});
    return fresh;
}

long CorePlel::getma() const
{
    std::lock_guard hold(lock);
    long sum = 0;
    for (const auto& [key, entry] : elements)
        sum += entry.element.expired() ? 0 : entry.bytes;
    return sum;
}
