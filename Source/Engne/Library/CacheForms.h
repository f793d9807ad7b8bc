#pragma once

#include "CoreCsv_.h"
#include "ProgramCache.h"

// Entries as `CACHE` elements. The second level is one document of them, written whole.
class XmlCache : public ProgramCache {
public:
    using ProgramCache::ProgramCache;

private:
    const char* extension() const override { return ".xml"; }
    CoreAnsx written(const CoreMelc& program) const override;
    CoreAnsx fileContent(const CoreAnsx& entry) const override;
    void saveSecondLevel() override;
};

// Entries as rows with a tab behind each field. The second level is a log of them: it gets a row for each
// entry that is added, and a later row replaces an earlier one.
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

// The index. A damaged one, or one of another version, tells nothing.
std::vector<CoreMelc> readCacheIndex(const CoreAnsx& path);
bool writeCacheIndex(const CoreAnsx& path, const std::vector<const CoreMelc*>& programs);
