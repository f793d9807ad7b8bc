#pragma once

#include "CoreVfle.h"

#include <optional>

// Returns all bytes of a file, from its start on. Returns nothing if any of them can't be read.
std::optional<std::string> wholeContent(const CoreVfle& file);

// Returns a text that identifies the file's content: its stamp, or a hash of its bytes if the stamp isn't
// reliable.
std::string sourceOf(const CoreVfle& file);
