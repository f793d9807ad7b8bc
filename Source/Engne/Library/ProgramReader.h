#pragma once

#include "CoreFsys.h"
#include "CoreMelc.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// What is kept while many programs are read in one go: the folders' names, and the archive opened last.
struct ReadingSession {
    FileFinder finder;
    CoreAnsx archivePath;
    FileStamp archiveStamp;
    CoreSptr<CoreFsys> archive;
};

// Finds a program's file in the data paths and archives of a library, and reads what a slot holds of it.
class ProgramReader {
public:
    // Programs that `preferredFiles` holds come from there. `overArchive`: the others come from `files`.
    ProgramReader(CoreSptr<CoreFsys> files, CoreSptr<CoreFsys> preferredFiles, bool overArchive)
        : files(std::move(files)), preferredFiles(std::move(preferredFiles)), overArchive(overArchive)
    {
    }

    // The new record of a slot that is as `before`; nothing when there is no such program. A setup in place
    // of a program is one too, and may name its category: "[Mastering] Bank".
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
