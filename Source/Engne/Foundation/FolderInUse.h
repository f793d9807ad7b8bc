#pragma once

#include "CoreAnsx.h"

// Locks a folder while this object exists. Other threads and processes that lock the same folder wait in the
// constructor. There is no lock file, and the lock ends if its process dies.
class FolderInUse {
public:
    explicit FolderInUse(const CoreAnsx& path);
    ~FolderInUse();
    FolderInUse(const FolderInUse&) = delete;
    FolderInUse& operator=(const FolderInUse&) = delete;

private:
    const int folder;
};
