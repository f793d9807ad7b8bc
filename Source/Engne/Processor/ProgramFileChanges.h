#pragma once

#include "CoreProg.h"

// Returns the document of a program's file with only those changes that are necessary to load the same
// program from it as from `present`. All other keys stay as their author has typed them, or left out.
//
// `playing` has the setup and the sample rate of the processor. `name` is the program's name if its file has
// none.
CoreNode withChanges(CoreNode file, const CoreNode& present, const CoreProg& playing, const CoreAnsx& name);
