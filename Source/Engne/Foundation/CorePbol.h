#pragma once

#include "CoreSmph.h"

#include <mutex>

// A value that several threads share. `gate` is a second lock, which the owner may use for anything.
template <class T>
class CorePbol {
public:
    explicit CorePbol(T value = {}) : value(value) {}

    T get__() const
    {
        std::lock_guard hold(lock);
        return value;
    }
    void set__(T newValue)
    {
        std::lock_guard hold(lock);
        value = newValue;
    }

    mutable CoreSmph lock;
    CoreSmph gate;

private:
    T value;
};
