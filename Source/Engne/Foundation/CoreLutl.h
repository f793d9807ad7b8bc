#pragma once

#include "CoreAnsx.h"

// Utilities for whole folders.
class CoreLutl {
public:
    // Creates a folder and all missing folders above it. Returns whether the folder exists afterwards.
    static bool crtpt(const CoreAnsx& path);
    static bool uncpt(const CoreAnsx& path) { return crtpt(path); }
    // Removes all files in a folder. Throws if a file can't be removed.
    static void clept(const CoreAnsx& folder);
};
