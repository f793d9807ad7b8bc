#pragma once

#include <memory>

// A pointer with shared ownership: the object is deleted with the last pointer to it.
template <class T>
using CoreSptr = std::shared_ptr<T>;

// A pointer without ownership. Its object must live longer than the pointer.
template <class T>
using CoreWunp = T*;
