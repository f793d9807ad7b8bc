#pragma once

#include "CoreAnsx.h"

// A program as a setup lists it.
struct ProgramEntry {
    CoreAnsx file;                   // below the program sub-path; may lack its extension
    CoreAnsx vectorSubPath = "0";    // for a program in an archive, the path of its folder there: "KITS.V2S/"
    CoreAnsx patch = "0";
};

constexpr const char* pluginExtension = ".VLP";    // of a descriptor's name in the library; its file is XML

// Program files end with ".XML", ".V2P" or ".VLP". Other dots belong to the name: "Amp 1.5" has no extension.
CoreAnsx programExtension(const CoreAnsx& file);    // in upper case; empty without one
CoreAnsx withoutFolders(const CoreAnsx& file);      // there are no drives: "A:Clean" is a name
CoreAnsx programName(const CoreAnsx& file);         // without folders and extension
CoreAnsx withoutProgramExtension(const CoreAnsx& file);

// The archive that such a vector sub-path names, "KITS.V2S", and the folder in it. Empty when it names none.
CoreAnsx archiveOf(const CoreAnsx& vectorSubPath);
CoreAnsx folderInArchive(const CoreAnsx& vectorSubPath);
