#pragma once

#include "CoreVfle.h"

// Returns a text that identifies the file's content: its stamp, or a hash of its bytes if the stamp isn't
// reliable.
std::string sourceOf(const CoreVfle& file);
