#pragma once

#include "CoreVfle.h"

// Returns a text that differs after the file has changed: its stamp, or a hash of its bytes if the next
// change might not show in the stamp.
std::string sourceOf(const CoreVfle& file);
