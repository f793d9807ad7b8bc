#pragma once

#include "CoreFsys.h"
#include "CoreMelc.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Finds a program's file in the data paths and archives of a library, and reads what a slot holds of it.
class ProgramReader {
public:
    // Programs that `preferredFiles` holds come from there. `overArchive`: the others come from `files`.
    ProgramReader(CoreSptr<CoreFsys> files, CoreSptr<CoreFsys> preferredFiles, bool overArchive);

    // The new record of a slot that is as `before`; nothing when there is no such program. Never throws.
    std::optional<CoreMelc> read(const LibrarySetup& setup, const ProgramEntry& entry, const CoreMelc& before,
                                 bool categoryInBrackets, FileFinder& finder) const;

private:
    struct Request;
    bool readDescriptor(Request& request) const;
    bool readPacked(Request& request) const;
    bool readPackedFrom(Request& request, const CoreAnsx& path, const CoreSptr<CoreFsys>& source) const;
    bool readArchived(Request& request, const CoreAnsx& archive) const;
    bool readPlain(Request& request) const;

    CoreSptr<CoreFsys> files;
    CoreSptr<CoreFsys> preferredFiles;
    bool overArchive;
};
