#pragma once

#include "CoreFsys.h"
#include "Files.h"
#include "LibrarySetup.h"
#include "ProgramEntry.h"

// Returns the full path of a file in the first data path that has it; empty if no data path has it.
CoreAnsx findInDataPaths(const LibrarySetup& setup, const CoreAnsx& subPath, const CoreAnsx& file,
                         FileFinder& finder);

// Returns a program file's name with its extension. If `file` has no extension, it gets that of a packed
// program if there is such a file, or if the library reads from an archive (`overArchive`). Otherwise it gets
// that of a plain program.
CoreAnsx fullFileName(const LibrarySetup& setup, const CoreAnsx& file, bool overArchive, FileFinder& finder);

struct ProgramPlace {
    CoreAnsx file;    // the program's file, or the archive that holds the program; empty if neither exists
    CoreAnsx item;    // path of the program within the archive; empty if the program has a file of its own
};
// Returns where a program lies. `programFile` includes the extension.
ProgramPlace placeOf(const LibrarySetup& setup, const CoreAnsx& programFile, const CoreAnsx& vectorSubPath,
                     FileFinder& finder);

// Returns the number of the item that holds the document in a packed program file, or -1. The item usually
// has the name of the program file. But its folder differs if the file was packed elsewhere, and its name if
// somebody has renamed the file.
int programItem(const CoreFsys& packed, const CoreAnsx& programFile);
