#pragma once

#include "CoreMelc.h"
#include "CoreProg.h"

// What `withChanges` needs to know about the program that plays.
struct ProgramToSave {
    const CoreProg& program;    // has the setup and the sample rate of the processor
    const CoreMelc& arrived;    // the program's record from before its latest edits
    CoreAnsx fileName;          // name of a program whose file has no NAME
};

// Returns the document of a program's file with only those changes that are necessary to load the same
// program from it as from `present`. All other keys stay as their author has typed them, or left out.
CoreNode withChanges(CoreNode file, const CoreNode& present, const ProgramToSave& playing);
