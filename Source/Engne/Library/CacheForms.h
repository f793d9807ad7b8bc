#pragma once

#include "CoreCsv_.h"
#include "ProgramCache.h"

// A program cache whose files are XML, with a `CACHE` element for each entry. The second level, one file for
// all programs, is a document of all entries, and is written as a whole.
class XmlCache : public ProgramCache {
public:
    using ProgramCache::ProgramCache;

private:
    const char* extension() const override { return ".xml"; }
    CoreAnsx written(const CoreMelc& program) const override;
    CoreAnsx fileContent(const CoreAnsx& entry) const override;
    void saveSecondLevel() override;
};

// A program cache whose files are text, with a row for each entry and a tab after each field. The second
// level, one file for all programs, is a log: each new entry adds a row, which replaces earlier rows of that
// program.
class RowCache : public ProgramCache {
public:
    using ProgramCache::ProgramCache;
    void tidyLog() override;

private:
    const char* extension() const override { return ".csv"; }
    CoreAnsx written(const CoreMelc& program) const override;
    CoreAnsx fileContent(const CoreAnsx& entry) const override { return entry + "\n"; }
    void added(const CoreMelc& program) override;

    void push(const CoreMelc& program);
    CoreAnsx logFile() const { return folder + "~2ndlevel.csv"; }

    std::unique_ptr<CoreCsv_> log = emptyLog();
    static std::unique_ptr<CoreCsv_> emptyLog() { return std::make_unique<CoreCsv_>('\r'); }
};

// readCacheIndex skips damaged entries, and returns an empty list if the file has another version.
// writeCacheIndex returns whether the file was written.
std::vector<CoreMelc> readCacheIndex(const CoreAnsx& path);
bool writeCacheIndex(const CoreAnsx& path, const std::vector<const CoreMelc*>& programs);
