#pragma once

#include "ProcessorSetup.h"
#include "ProcessorState.h"

// Finds the files that a slot of the library names, and opens the slot's archives for the program to read
// from. The files lie in the data folders: files that the program's own folder lacks come from the other
// folders. With packed data, the files lie in the data's archive, or in the slot's own folder beside it.
class SlotFiles {
public:
    SlotFiles(ProgramSources& sources, const ProcessorSetup& setup, CoreSptr<CoreFsys> packedData, int slot);

    // Opens the files. Returns false if the archive of the responses is missing, or both the program's own
    // file and the library's copy of it.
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

    bool unread = false;    // the library only knew the program's name so far
    CoreAnsx ownFolder;     // path of the slot's own folder beside packed data; "" for most slots
    CoreAnsx programFile;
    std::vector<CoreAnsx> dataFolders;    // the program's own folder comes first
};
