#pragma once

#include "CoreMelc.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <map>
#include <memory>
#include <unordered_map>

// Stores the names, categories and file names of programs on disk, so that the library needn't read all
// programs at the next start.
//
// The index file holds all entries. An entry includes the time and the size of the file that its program was
// read from. If that file has changed since then, the library reads the program again.
//
// The cache also writes files for other software, as XML or as rows of text: one file for each program, and
// optionally one file for all programs (the "second level"). If a program's cache file is missing, the
// library reads that program again.
//
// CoreMmry calls this class while it holds its lock.
class ProgramCache {
public:
    explicit ProgramCache(const LibrarySetup& setup)
        : setup(setup), folder(setup.dataPath + setup.cacheSubPath)
    {
    }
    // Makes a cache in the form that the setup asks for, and creates the cache folder.
    static std::unique_ptr<ProgramCache> make(const LibrarySetup& setup);
    virtual ~ProgramCache() = default;

    // Returns the cached data of the program `asked`, or nothing if the program's file must be read. The
    // patch and the vector sub-path are copied from `asked`.
    std::optional<CoreMelc> find(const ProgramEntry& asked, FileFinder& finder);
    // Adds or replaces a program's entry, if the program was read from a file.
    void keep(const CoreMelc& program, FileFinder& finder);
    void forget(const CoreMelc& program, FileFinder& finder);    // removes the entry and the cache file
    void save();                                                 // writes the index if entries have changed

    // In a RowCache, reads the log of all programs (the second level), and rewrites it if too many rows are
    // outdated or some are missing.
    virtual void tidyLog() {}
    // An XmlCache only writes its second level after `scanned` has been called.
    void scanned() { hasScanned_ = true; }
    bool hasScanned() const { return hasScanned_; }

protected:
    virtual const char* extension() const = 0;
    virtual CoreAnsx written(const CoreMelc& program) const = 0;    // returns an entry's text
    virtual CoreAnsx fileContent(const CoreAnsx& entry) const = 0;
    virtual void added(const CoreMelc& /*program*/) {}
    virtual void saveSecondLevel() {}

    std::map<CoreAnsx, const CoreMelc*> byName();    // returns the entries by file name (see cacheName)
    CoreAnsx indexFile() const;

    const LibrarySetup setup;
    const CoreAnsx folder;

private:
    // Entries by file path. For a program in an archive, the key consists of the archive and the item.
    using Entries = std::unordered_map<std::string, CoreMelc>;
    Entries& entries();    // returns all entries; the first call reads the index
    CoreAnsx entryFile(const CoreAnsx& programFile) const;

    std::optional<Entries> known;
    bool changed = false;    // whether entries have changed since the index was written
    bool hasScanned_ = false;
};

// Returns the name of the program file in upper case, without folder and extension.
CoreAnsx cacheName(const CoreMelc& program);
