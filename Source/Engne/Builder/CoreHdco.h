#pragma once

#include "CoreRcsv.h"
#include "Files.h"

// Collects named data in one archive file while a model is built. The first item creates the file, or
// replaces an older one. Each further item is written immediately, so that it isn't lost if the work is
// interrupted. Failed writes are logged.
class CoreHdco : public DataCollector {
public:
    explicit CoreHdco(CoreAnsx path) : path(std::move(path)) {}

    void addit(const CoreAnsx& name, long length, const char* data) override;

private:
    const CoreAnsx path;
    bool written = false;
};

// Writes each item to a file of its own, below a folder.
class DataFiles : public DataCollector {
public:
    explicit DataFiles(CoreAnsx folder) : folder(std::move(folder)) {}

    void addit(const CoreAnsx& name, long length, const char* data) override;    // throws if a write fails

private:
    const CoreAnsx folder;
    // Writes without waiting for the disk. This is faster with hundreds of files, and a lost model can be
    // built again.
    FileFinder files;
};
