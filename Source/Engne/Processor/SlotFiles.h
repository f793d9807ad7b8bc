#pragma once

#include "ProcessorSetup.h"
#include "ProcessorState.h"

// Finds the files that a slot of the library names, and opens its archives for the program to read from. They
// lie in the data folders: what the program's own one lacks comes from the others. Or, with packed data, in
// the data's archive or in the slot's own folder beside it.
class SlotFiles {
public:
    SlotFiles(ProgramSources& sources, const ProcessorSetup& setup, CoreSptr<CoreFsys> packedData, int slot);

    // Whether everything is there. Somebody may have removed the program's own file since the library has
    // read it.
    bool open(int rate);
    CoreAnsx document() const;    // of the program, patched; "0" without one
    const CoreAnsx& program() const { return programFile; }
    const CoreAnsx& folder() const { return dataFolders.front(); }    // where the program's file lies

private:
    bool openProgram(int rate);
    bool openVectors();
    bool load(const CoreAnsx& file);
    bool loadFromCollection(const CoreAnsx& file);

    ProgramSources& sources;
    CoreMmry& library;
    CoreFsys& opened;
    const ProcessorSetup& setup;
    const CoreSptr<CoreFsys> packedData;    // none: the data lie in folders
    const int slot;

    bool unread = false;    // the library knew no more than the program's name
    CoreAnsx ownFolder;     // with packed data; mostly none
    CoreAnsx programFile;
    std::vector<CoreAnsx> dataFolders;    // that of the program first
};
