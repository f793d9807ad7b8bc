#pragma once

#include <memory>

// Shared ownership: the last holder that lets go deletes the object.
template <class T>
using CoreSptr = std::shared_ptr<T>;

// A pointer without ownership. Its object has to live longer than the pointer.
template <class T>
using CoreWunp = T*;
