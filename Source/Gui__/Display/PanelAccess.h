#pragma once

#include "CoreBnst.h"
#include "CorePpwr.h"
#include "CoreVdsp.h"
#include "PanelRecords.h"

#include <optional>

// The context of a property call, as in engine.getbd(193, At(control)).
class At {
public:
    explicit At(int index, int subindex = -1) : context{index, subindex} {}
    operator const CoreBnst*() const { return &context; }

private:
    CoreBnst context;
};

// A property by its type, as in readAs<long>(engine, 114, At(unit)).
template <class Value>
Value readAs(CoreVdsp& engine, int id, const At& at)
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
template <class Value>
void writeAs(CoreVdsp& engine, int id, const Value& value, const At& at)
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
    else
        engine.setbs(id, value, at);
}

// Where the pointer is, as the editor told the instance last. Nothing without an instance.
inline std::optional<PointerRecord> pointerOf(CorePpwr* host)
{
    PointerRecord pointer;
    unsigned copied = 0;
    if (!host ||
        host->gtprp(PanelProperty::pointer, 0, 0, &pointer, sizeof pointer, copied) != CorePpwr::done)
        return {};
    return pointer;
}

// Writes a property of the instance, and tells who listens.
template <class Record>
void announce(CorePpwr* host, int id, const Record& record)
{
    if (!host)
        return;
    host->stprp(id, 0, 0, &record, sizeof record);
    host->prchg(id, 0, 0);
}
