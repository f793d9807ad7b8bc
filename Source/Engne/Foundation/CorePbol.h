#pragma once

#include "CoreSmph.h"

#include <mutex>

// A value that several threads share, with a second lock that the owner gives a meaning of its own.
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

    mutable CoreSmph lock;    // guards the value
    CoreSmph gate;

private:
    T value;
};
