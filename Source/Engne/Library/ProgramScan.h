#pragma once

#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <set>
#include <vector>

// Returns the new programs, archived programs and multi-chain programs in the library's folders, sorted.
// `knownNames` are the programs to leave out: their file names without folder and extension, as fileKey
// returns them.
std::vector<ProgramEntry> scanPrograms(const LibrarySetup& setup, const std::set<std::string>& knownNames);
