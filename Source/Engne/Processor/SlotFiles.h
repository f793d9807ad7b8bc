#pragma once

#include "ProcessorSetup.h"
#include "ProcessorState.h"

// Finds the files of the program in a library slot, and opens its archives. Files that the program's own data
// folder lacks are taken from the other data folders. If all data are packed in one archive, the files are
// items of this archive, or are next to it.
class SlotFiles {
public:
    SlotFiles(ProgramSources& sources, const ProcessorSetup& setup, CoreSptr<CoreFsys> packedData, int slot);

    // Opens the files. Returns false if a file is missing: the archive of the responses, or the program's own
    // file if the library has no copy of it.
    bool open(int rate);
    CoreAnsx document() const;    // returns the program's document with its patches; "0" if there is none
    const CoreAnsx& program() const { return programFile; }
    const CoreAnsx& folder() const { return dataFolders.front(); }    // data folder of the program's file

private:
    bool openProgram(int rate);
    bool openVectors();
    bool load(const CoreAnsx& file);
    bool loadFromCollection(const CoreAnsx& file);

    ProgramSources& sources;
    CoreMmry& library;
    CoreFsys& opened;
    const ProcessorSetup& setup;
    const CoreSptr<CoreFsys> packedData;    // archive with all data; null if the data lie in folders
    const int slot;

    bool unread = false;    // whether the document was unread when this object was created
    CoreAnsx ownFolder;     // with packed data: the folder that the slot names, or empty
    CoreAnsx programFile;
    std::vector<CoreAnsx> dataFolders;    // the program's own folder comes first
};
