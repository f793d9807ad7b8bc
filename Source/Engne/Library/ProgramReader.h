#pragma once

#include "CoreFsys.h"
#include "CoreMelc.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Data that is kept while many programs are read in one go: the folders' lists of names, and the last
// archive.
struct ReadingSession {
    FileFinder finder;
    CoreAnsx archivePath;
    FileStamp archiveStamp;
    CoreSptr<CoreFsys> archive;
};

// Finds a program's file in the data paths and archives of a library, and reads what the program's slot has
// to hold. CoreMmry calls this class while it holds its lock.
class ProgramReader {
public:
    // A packed program that is also in `preferredFiles` is read from there. With `overArchive`, all other
    // packed programs are read from the archive `files`.
    ProgramReader(CoreSptr<CoreFsys> files, CoreSptr<CoreFsys> preferredFiles, bool overArchive)
        : files(std::move(files)), preferredFiles(std::move(preferredFiles)), overArchive(overArchive)
    {
    }

    // Returns the new contents of a slot that now contains `before`, or nothing if the program can't be read.
    // A setup can stand in place of a program. With `categoryInBrackets`, the setup gets its category from
    // its name: "[Mastering] Bank".
    std::optional<CoreMelc> read(const LibrarySetup& setup, const ProgramEntry& entry, const CoreMelc& before,
                                 bool categoryInBrackets, ReadingSession& session) const;

private:
    struct Request;
    bool readDescriptor(Request& request) const;
    bool readPacked(Request& request) const;
    bool readArchived(Request& request, const CoreAnsx& archivePath) const;
    bool unpack(Request& request, const CoreAnsx& path, const CoreSptr<CoreFsys>& source) const;
    bool readPlain(Request& request) const;

    CoreSptr<CoreFsys> files;
    CoreSptr<CoreFsys> preferredFiles;
    bool overArchive;
};
