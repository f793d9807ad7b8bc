#pragma once

#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <set>
#include <vector>

// Returns the programs, archived programs and plug-in descriptors that lie in the library's folders, sorted,
// and without known programs. `knownNames` are the known programs' file names without folder and extension,
// as fileKey returns them.
std::vector<ProgramEntry> scanPrograms(const LibrarySetup& setup, const std::set<std::string>& knownNames);
