#pragma once

#include "CoreCsv_.h"
#include "ProgramCache.h"

// Entries as `CACHE` elements. The second level is one document of them, written whole.
class XmlCache : public ProgramCache {
public:
    static constexpr const char* secondLevelFile = "~2ndlevel.xml";

    using ProgramCache::ProgramCache;
    void writeSecondLevel() override;
    static CoreMelc programOf(const CoreNode& cacheElement);

private:
    const char* extension() const override { return ".xml"; }
    CoreAnsx written(const CoreMelc& program) const override;
    CoreAnsx fileContent(const CoreAnsx& entry) const override;
    std::optional<CoreMelc> parsed(const CoreAnsx& entry) const override;
};

// Entries as rows with a tab behind each field. The second level is a log of them: it gets a row for each
// entry that is added, and a later row replaces an earlier one. At the start it is written anew when it holds
// too many that are outdated.
class RowCache : public ProgramCache {
public:
    using ProgramCache::ProgramCache;
    void readLog() override;

private:
    const char* extension() const override { return ".csv"; }
    CoreAnsx written(const CoreMelc& program) const override;
    CoreAnsx fileContent(const CoreAnsx& entry) const override { return entry + "\n"; }
    std::optional<CoreMelc> parsed(const CoreAnsx& entry) const override;
    void added(const CoreAnsx& key, const CoreMelc& program) override;

    void push(const CoreAnsx& key, const CoreMelc& program);
    CoreAnsx logFile() const { return folder + "~2ndlevel.csv"; }

    std::unique_ptr<CoreCsv_> log = emptyLog();
    static std::unique_ptr<CoreCsv_> emptyLog() { return std::make_unique<CoreCsv_>('\r'); }
};
