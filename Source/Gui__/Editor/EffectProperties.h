#pragma once

#include "CorePpwr.h"
#include "PanelRecords.h"

// Write and read a property of the plug-in instance as a record. The instance may be null: then a write does
// nothing, and a read returns false.

template <class Record>
void writeProperty(CorePpwr* effect, int id, const Record& record)
{
    if (effect)
        effect->wsprp(id, 0, 0, &record, sizeof record);
}

// Returns false if the instance doesn't give the whole record.
template <class Record>
bool readProperty(CorePpwr* effect, int id, Record& record)
{
    unsigned copied = 0;
    return effect && effect->wgprp(id, 0, 0, &record, sizeof record, copied) == CorePpwr::done &&
           copied == sizeof record;
}
