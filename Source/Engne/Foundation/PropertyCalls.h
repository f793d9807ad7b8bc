#pragma once

#include "CoreAnsx.h"
#include "CoreBnst.h"

#include <type_traits>

// A property by its type, for whoever serves the five-letter operations: readProperty(engine, id, &at).
template <class Value, class Engine>
Value readProperty(Engine& engine, PropertyOf<Value> id, const CoreBnst* at)
{
    if constexpr (std::is_same_v<Value, bool>)
        return engine.getbb(id, at);
    else if constexpr (std::is_same_v<Value, short>)
        return engine.getbh(id, at);
    else if constexpr (std::is_same_v<Value, int>)
        return engine.getbi(id, at);
    else if constexpr (std::is_same_v<Value, long>)
        return engine.getbl(id, at);
    else if constexpr (std::is_same_v<Value, double>)
        return engine.getbd(id, at);
    else
        return engine.getbs(id, at);
}

template <class Value, class Engine>
void writeProperty(Engine& engine, PropertyOf<Value> id, const std::type_identity_t<Value>& value,
                   const CoreBnst* at)
{
    if constexpr (std::is_same_v<Value, bool>)
        engine.setbb(id, value, at);
    else if constexpr (std::is_same_v<Value, short>)
        engine.setbh(id, value, at);
    else if constexpr (std::is_same_v<Value, int>)
        engine.setbi(id, value, at);
    else if constexpr (std::is_same_v<Value, long>)
        engine.setbl(id, value, at);
    else if constexpr (std::is_same_v<Value, double>)
        engine.setbd(id, value, at);
    else if constexpr (std::is_same_v<Value, CoreAnsx>)
        engine.setbs(id, value, at);
    else
        engine.setbv(id, at);
}
