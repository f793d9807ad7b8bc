#pragma once

#include "CoreVfle.h"

// Tells a file's bytes from all others, for whoever keeps what he has made of them: by its stamp, or by the
// bytes themselves, where the next change may leave that as it is.
std::string sourceOf(const CoreVfle& file);
