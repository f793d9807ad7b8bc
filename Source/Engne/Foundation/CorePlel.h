#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <map>

// Lets several owners share equal elements, such as the samples of a response. An element is deleted when its
// last user releases it. All operations are thread-safe.
class CorePlel {
public:
    // Returns an equal element that another owner has registered, or else registers `element` and returns it.
    // The caller must use the returned element, and must not change it. `key` says how the element was made:
    // only elements with equal keys are compared.
    template <class T>
    CoreSptr<T> addel(CoreSptr<T> element, long bytes, const CoreAnsx& key, const void* owner)
    {
        constexpr Equals equal = [](const void* one, const void* other) {
            return *static_cast<const T*>(one) == *static_cast<const T*>(other);
        };
        return std::static_pointer_cast<T>(shared(std::move(element), bytes, key, owner, equal));
    }
    long getma() const;    // returns the bytes of all elements in use

private:
    struct Element {
        std::weak_ptr<void> element;
        long bytes;
        const void* owner;
    };
    using Equals = bool (*)(const void* one, const void* other);
    CoreSptr<void> shared(CoreSptr<void> fresh, long bytes, const CoreAnsx& key, const void* owner,
                          Equals equal);

    mutable CoreSmph lock;
    std::multimap<CoreAnsx, Element> elements;
    size_t cleanAt = 1000;    // number of entries at which unused ones are removed
};
