#pragma once

#include "CoreMelc.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <map>
#include <memory>
#include <unordered_map>

// What programs are, kept from one start to the next so that a library opens without reading them.
//
// One file, the index, holds every entry, with time and size of the file that it was made from. A program is
// looked for in its folder first: an entry counts only for the very file that would be read now. The other
// files in the cache folder tell the same to others: one for each program, named like it, and the second
// level, which is one for all. There are two forms of these: XML, and rows of text. Whoever removes a
// program's file has it read again.
class ProgramCache {
public:
    explicit ProgramCache(const LibrarySetup& setup)
        : setup(setup), folder(setup.dataPath + setup.cacheSubPath)
    {
    }
    static std::unique_ptr<ProgramCache> make(const LibrarySetup& setup);    // and its folder
    virtual ~ProgramCache() = default;

    // What it knows of the program that is asked for, with that entry's own patch and vector sub-path.
    std::optional<CoreMelc> find(const ProgramEntry& asked, FileFinder& finder);
    void keep(const CoreMelc& program, FileFinder& finder);    // if it was read from a file
    void forget(const CoreMelc& program, FileFinder& finder);
    void save();    // writes what changed since

    // The second level as rows is a log that grows with the entries. At the start it is written anew when it
    // holds too many that are outdated.
    virtual void tidyLog() {}
    // As XML it is written as a whole, once a scan has been made.
    void scanned() { hasScanned_ = true; }
    bool hasScanned() const { return hasScanned_; }

protected:
    virtual const char* extension() const = 0;
    virtual CoreAnsx written(const CoreMelc& program) const = 0;    // as an entry's text
    virtual CoreAnsx fileContent(const CoreAnsx& entry) const = 0;
    virtual void added(const CoreMelc& /*program*/) {}    // to the entries
    virtual void saveSecondLevel() {}

    std::map<CoreAnsx, const CoreMelc*> byName();    // in upper case
    CoreAnsx indexFile() const;

    const LibrarySetup setup;
    const CoreAnsx folder;

private:
    using Entries = std::unordered_map<std::string, CoreMelc>;    // by the place of its file
    Entries& entries();    // reads the index when it is first asked for
    CoreAnsx entryFile(const CoreAnsx& programFile) const;

    std::optional<Entries> known;
    bool changed = false;    // since the index was written
    bool hasScanned_ = false;
};

CoreAnsx cacheName(const CoreMelc& program);    // without folder and extension, in upper case
