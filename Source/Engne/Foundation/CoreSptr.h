#pragma once

#include <memory>

// Shared ownership: the last holder that lets go deletes the object. An empty holder means "none".
template <class T>
using CoreSptr = std::shared_ptr<T>;

// A look at something whose owner outlives the holder.
template <class T>
using CoreWunp = T*;
