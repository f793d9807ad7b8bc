#pragma once

#include "CoreAnsx.h"

// Work on a folder that only one does at a time, in all processes: the next one waits. Nothing stays in the
// folder, also when a process dies.
class FolderInUse {
public:
    explicit FolderInUse(const CoreAnsx& path);
    ~FolderInUse();
    FolderInUse(const FolderInUse&) = delete;
    FolderInUse& operator=(const FolderInUse&) = delete;

private:
    const int folder;
};
