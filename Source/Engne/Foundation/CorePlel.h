#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <map>

// Where several owners share what each of them would load for itself: whoever registers an element that
// equals one of another owner gets that one. It lives as long as somebody holds it. Any thread may register.
class CorePlel {
public:
    // Answers the element to use from now on; nobody may change it any more. Only those of the same key are
    // compared: it tells how the element was made.
    template <class T>
    CoreSptr<T> addel(CoreSptr<T> element, long bytes, const CoreAnsx& key, const void* owner)
    {
        constexpr Equals equal = [](const void* one, const void* other) {
            return *static_cast<const T*>(one) == *static_cast<const T*>(other);
        };
        return std::static_pointer_cast<T>(shared(std::move(element), bytes, key, owner, equal));
    }
    long getma() const;    // the bytes of all elements that somebody holds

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
    size_t cleanAt = 1000;    // entries, before the dead ones are looked for
};
