#pragma once

#include "CoreFsys.h"
#include "CoreMelc.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Data that is kept while several programs are read: the file lists of folders, and the archive that was read
// last.
struct Reading {
    FileFinder finder;
    CoreAnsx archivePath;
    FileStamp archiveStamp;
    CoreSptr<CoreFsys> archive;
};

// Finds a program's file in the data paths and archives of a library, and reads the program. CoreMmry calls
// this class while it holds its lock.
class ProgramReader {
public:
    // A packed program that is also in `preferredFiles` is read from there. With `overArchive`, all other
    // packed programs are read from the archive `files`.
    ProgramReader(CoreSptr<CoreFsys> files, CoreSptr<CoreFsys> preferredFiles, bool overArchive)
        : files(std::move(files)), preferredFiles(std::move(preferredFiles)), overArchive(overArchive)
    {
    }

    // Reads the program of `entry`, and returns the new contents of its slot, or nothing if the program can't
    // be read. `before` is the slot's present contents. A program file can hold a saved state (see
    // CoreMmry::dumpo) instead of a program. With `categoryInBrackets`, a file name such as
    // "[Mastering] Bank" gives the state's category.
    std::optional<CoreMelc> read(const LibrarySetup& setup, const ProgramEntry& entry, const CoreMelc& before,
                                 bool categoryInBrackets, Reading& reading) const;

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
