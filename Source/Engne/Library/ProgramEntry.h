#pragma once

#include "CoreAnsx.h"

// A program as a program list has it (see ProgramList).
struct ProgramEntry {
    CoreAnsx file;    // path below the program sub-path; the extension may be missing
    // Sub-path of the program's vector files. For a program in an archive, this is the archive and the folder
    // in it: "KITS.V2S/DRUMS/".
    CoreAnsx vectorSubPath = "0";
    CoreAnsx patch = "0";    // XML that is merged into the program's document when the program is loaded
};

// Extension of multi-chain programs in program lists. On disk, their descriptors end with ".xml".
constexpr const char* multiChainExtension = ".VLP";

// Program files end with ".XML", ".V2P" or ".VLP". Other dots belong to the name: "Amp 1.5" has no extension.
CoreAnsx programExtension(const CoreAnsx& file);    // returns the extension in upper case; empty without one
CoreAnsx withoutFolders(const CoreAnsx& file);      // returns "A:Clean" for "Amps/A:Clean"
CoreAnsx programName(const CoreAnsx& file);         // returns the name without folders and extension
CoreAnsx withoutProgramExtension(const CoreAnsx& file);

// archiveOf returns the archive that a vector sub-path names, such as "KITS.V2S"; folderInArchive returns the
// folder within that archive. Both return an empty text if the path names no archive.
CoreAnsx archiveOf(const CoreAnsx& vectorSubPath);
CoreAnsx folderInArchive(const CoreAnsx& vectorSubPath);
