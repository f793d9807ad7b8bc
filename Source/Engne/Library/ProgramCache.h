#pragma once

#include "CoreMelc.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <map>
#include <memory>
#include <unordered_map>

// Keeps the names, categories and files of programs from one start to the next, so that a library opens
// without reading the programs.
//
// One file, the index, holds every entry, with the time and the size of the program file that the entry was
// made from. An entry only counts if that file is the one that would be read now, and hasn't changed. So each
// program is first looked for in the folders.
//
// The other files in the cache folder are for other software: one file for each program, named like the
// program's file, and the second level, one file for all programs. These files have two forms: XML, and rows
// of text. If somebody removes a program's cache file, the library reads that program again.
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

    // Returns what the cache knows of a program, with the patch and the vector sub-path of `asked`. Returns
    // nothing if the program's file has to be read.
    std::optional<CoreMelc> find(const ProgramEntry& asked, FileFinder& finder);
    // Adds or replaces a program's entry, if the program was read from a file.
    void keep(const CoreMelc& program, FileFinder& finder);
    void forget(const CoreMelc& program, FileFinder& finder);    // removes the entry and the cache file
    void save();                                                 // writes the index if entries have changed

    // If the cache's files hold rows, the second level is a log that grows with each new entry. tidyLog,
    // called at the start, writes the log anew if too many of its rows are outdated, or if some rows are
    // missing.
    virtual void tidyLog() {}
    // If the cache's files hold XML, save writes the second level as a whole, but only after `scanned`.
    void scanned() { hasScanned_ = true; }
    bool hasScanned() const { return hasScanned_; }

protected:
    virtual const char* extension() const = 0;
    virtual CoreAnsx written(const CoreMelc& program) const = 0;    // returns an entry's text
    virtual CoreAnsx fileContent(const CoreAnsx& entry) const = 0;
    virtual void added(const CoreMelc& /*program*/) {}
    virtual void saveSecondLevel() {}

    std::map<CoreAnsx, const CoreMelc*> byName();    // returns the entries by cacheName
    CoreAnsx indexFile() const;

    const LibrarySetup setup;
    const CoreAnsx folder;

private:
    using Entries = std::unordered_map<std::string, CoreMelc>;    // entries by the path of the program's file
    Entries& entries();    // returns all entries; the first call reads the index
    CoreAnsx entryFile(const CoreAnsx& programFile) const;

    std::optional<Entries> known;
    bool changed = false;    // whether entries have changed since the index was written
    bool hasScanned_ = false;
};

// Returns the name of the program file in upper case, without folder and extension.
CoreAnsx cacheName(const CoreMelc& program);
