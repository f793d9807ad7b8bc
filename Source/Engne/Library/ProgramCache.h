#pragma once

#include "CoreMelc.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <map>
#include <memory>

// What programs are, kept from one start to the next so that a library opens without reading them. Each
// program has an entry file in the cache folder, named like it. The entries are also in memory, and the
// second level keeps all of them in one file. There are two forms of these files: XML, and rows of text.
class ProgramCache {
public:
    explicit ProgramCache(const LibrarySetup& setup)
        : setup(setup), folder(setup.dataPath + setup.cacheSubPath)
    {
    }
    static std::unique_ptr<ProgramCache> make(const LibrarySetup& setup);    // and its folder
    virtual ~ProgramCache() = default;

    // What it knows of the program that is asked for, with that entry's own patch and vector sub-path. An
    // entry counts only while its file is there, and one from a file only when the program is older.
    std::optional<CoreMelc> find(const ProgramEntry& asked, FileFinder& finder) const;
    void keep(const CoreMelc& program, FileFinder& finder);    // in place of what it knew of it
    void forget(const CoreMelc& program, FileFinder& finder);

    // The second level. As rows it is a log that grows with the entries, and is read at the start. As XML it
    // is read and written as a whole.
    virtual void readLog() {}
    virtual void writeSecondLevel() {}
    void readSecondLevel();    // adds what the XML knows and memory doesn't
    bool hasReadSecondLevel() const { return secondLevelRead; }

protected:
    virtual const char* extension() const = 0;
    virtual CoreAnsx written(const CoreMelc& program) const = 0;    // as an entry's text
    virtual CoreAnsx fileContent(const CoreAnsx& entry) const = 0;
    virtual std::optional<CoreMelc> parsed(const CoreAnsx& entry) const = 0;
    virtual void added(const CoreAnsx& /*key*/, const CoreMelc& /*program*/) {}    // to the entries

    const LibrarySetup setup;
    const CoreAnsx folder;
    std::map<CoreAnsx, CoreMelc> entries;    // by the program's name in upper case
    bool changed = false;                    // since the second level was written
    bool secondLevelRead = false;

private:
    CoreAnsx entryFile(const CoreAnsx& programName) const;
};
