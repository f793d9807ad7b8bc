#pragma once

#include "CoreFsys.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Where the files of a library lie, as their folders list them now.

// The path in the first data path that has such a file; empty when none has.
CoreAnsx findInDataPaths(const LibrarySetup& setup, const CoreAnsx& subPath, const CoreAnsx& file,
                         FileFinder& finder);

// The file's name with its extension: a packed program comes before a plain one. Those of a library over an
// archive are packed.
CoreAnsx fullFileName(const LibrarySetup& setup, const CoreAnsx& file, bool overArchive, FileFinder& finder);

struct ProgramPlace {
    CoreAnsx file;    // of the program, or the archive that holds it; empty when there is none
    CoreAnsx item;    // its name in that archive, or else empty
};
// `programFile` is the full name.
ProgramPlace placeOf(const LibrarySetup& setup, const CoreAnsx& programFile, const CoreAnsx& vectorSubPath,
                     FileFinder& finder);

// The number of a packed program's document in its archive, or -1. It is named like the file. Its folder
// differs when the archive was made elsewhere, and its name when somebody has renamed the file.
int programItem(const CoreFsys& packed, const CoreAnsx& programFile);
