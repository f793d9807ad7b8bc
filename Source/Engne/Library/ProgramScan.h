#pragma once

#include "LibrarySetup.h"
#include "ProgramEntry.h"

#include <set>
#include <vector>

// The programs, archived programs and plug-in descriptors that lie in the library's folders, as a setup lists
// them: sorted, and without those that are known. Known names are the keys of files without folder and
// extension.
std::vector<ProgramEntry> scanPrograms(const LibrarySetup& setup, const std::set<std::string>& knownNames);
