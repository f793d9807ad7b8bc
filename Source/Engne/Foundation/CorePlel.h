#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <map>

// Where several owners share what each of them would load for itself: whoever registers an element that
// another owner registered alike gets that one. It lives as long as somebody holds it. Any thread may
// register.
class CorePlel {
public:
    // Answers the element to use from now on; nobody may change it any more. The key names all that made it
    // what it is.
    template <class T>
    CoreSptr<T> addel(CoreSptr<T> element, long bytes, const CoreAnsx& key, const void* owner)
    {
        return std::static_pointer_cast<T>(shared(std::move(element), bytes, key, owner));
    }
    long getma() const;    // the bytes of all elements that somebody holds

private:
    struct Element {
        std::weak_ptr<void> element;
        long bytes;
        const void* owner;
    };
    CoreSptr<void> shared(CoreSptr<void> fresh, long bytes, const CoreAnsx& key, const void* owner);

    mutable CoreSmph lock;
    std::multimap<CoreAnsx, Element> elements;
    size_t cleanAt = 1000;    // entries, before the dead ones are looked for
};
