#pragma once

#include "CoreBnst.h"
#include "CorePpwr.h"
#include "CoreVdsp.h"
#include "PanelRecords.h"
#include "PropertyCalls.h"

#include <optional>

// Returns the mouse pointer as the editor last reported it, or nothing if `host` doesn't provide it.
inline std::optional<PointerRecord> pointerOf(CorePpwr* host)
{
    PointerRecord pointer;
    unsigned copied = 0;
    if (!host ||
        host->gtprp(PanelProperty::pointer, 0, 0, &pointer, sizeof pointer, copied) != CorePpwr::done)
        return {};
    return pointer;
}

// Writes a property of the instance, and notifies its listeners.
template <class Record>
void announce(CorePpwr* host, int id, const Record& record)
{
    if (!host)
        return;
    host->stprp(id, 0, 0, &record, sizeof record);
    host->prchg(id, 0, 0);
}
