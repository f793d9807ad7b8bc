#pragma once

#include "CorePpwr.h"
#include "PanelRecords.h"

// An instance's numbered properties as the records that they hold. Without an instance nothing is read or
// written; neither is there when it has closed.

template <class Record>
bool readProperty(CorePpwr* instance, int id, Record& record)
{
    unsigned copied = 0;
    return instance && instance->wgprp(id, 0, 0, &record, sizeof record, copied) == CorePpwr::done &&
           copied == sizeof record;
}

template <class Record>
bool writeProperty(CorePpwr* instance, int id, const Record& record)
{
    return instance && instance->wsprp(id, 0, 0, &record, sizeof record) == CorePpwr::done;
}
