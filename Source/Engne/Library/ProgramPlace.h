#pragma once

#include "CoreFsys.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Returns the full path of a file in the first data path that has it; empty if no data path has it.
CoreAnsx findInDataPaths(const LibrarySetup& setup, const CoreAnsx& subPath, const CoreAnsx& file,
                         FileFinder& finder);

// Returns `file` with its extension. A missing extension becomes ".v2p" if there is such a file, or if the
// library reads from an archive (`overArchive`). Otherwise it becomes ".xml".
CoreAnsx fullFileName(const LibrarySetup& setup, const CoreAnsx& file, bool overArchive, FileFinder& finder);

struct ProgramPlace {
    CoreAnsx file;    // the program's file, or the archive that holds the program; empty if neither exists
    CoreAnsx item;    // path of the program within the archive; empty if the program has a file of its own
};
// Returns where a program is stored. `programFile` must include the extension.
ProgramPlace placeOf(const LibrarySetup& setup, const CoreAnsx& programFile, const CoreAnsx& vectorSubPath,
                     FileFinder& finder);

// Returns the index of the item with the program's document in a packed program file, or -1. Searches for an
// item with the file's path, then for one with its name. If there is only one item, its name doesn't matter.
int programItem(const CoreFsys& packed, const CoreAnsx& programFile);
