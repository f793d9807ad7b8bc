#pragma once

#include "CoreRcsv.h"
#include "Files.h"

// Gathers named data in one archive file while a model is built. The first item creates the file, in place of
// an older one; each other is added to it at once, so nothing is lost when the work is broken off. A write
// that fails is logged.
class CoreHdco : public DataCollector {
public:
    explicit CoreHdco(CoreAnsx path) : path(std::move(path)) {}

    void addit(const CoreAnsx& name, long length, const char* data) override;

private:
    const CoreAnsx path;
    bool written = false;
};

// Keeps them as files of their own below a folder, where programs find them that aren't packed yet.
class DataFiles : public DataCollector {
public:
    explicit DataFiles(CoreAnsx folder) : folder(std::move(folder)) {}

    void addit(const CoreAnsx& name, long length, const char* data) override;    // throws when that fails

private:
    const CoreAnsx folder;
    FileFinder files;    // doesn't wait for the disk: a model has hundreds, and can be built again
};
