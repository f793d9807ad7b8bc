#pragma once

#include "CorePpwr.h"
#include "PanelRecords.h"

// How frame and menus reach the instance. It may be null: then nothing is written, and there is nothing to
// read.

template <class Record>
void writeProperty(CorePpwr* effect, int id, const Record& record)
{
    if (effect)
        effect->wsprp(id, 0, 0, &record, sizeof record);
}

// False when the instance doesn't serve the whole record.
template <class Record>
bool readProperty(CorePpwr* effect, int id, Record& record)
{
    unsigned copied = 0;
    return effect && effect->wgprp(id, 0, 0, &record, sizeof record, copied) == CorePpwr::done &&
           copied == sizeof record;
}
