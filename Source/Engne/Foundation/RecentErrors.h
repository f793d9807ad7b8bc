#pragma once

#include "CoreAnsx.h"

#include <vector>

// What the log was told to be wrong since the last call, whether it was written there or not; of very much
// only the first. For whoever has to tell a person why something failed.
std::vector<CoreAnsx> recentErrors();
