#pragma once

#include "CoreAnsx.h"

// Utilities for whole folders.
class CoreLutl {
public:
    // Creates all folders of a path; returns whether the path exists then.
    static bool crtpt(const CoreAnsx& path);
    static bool uncpt(const CoreAnsx& path) { return crtpt(path); }
    // Removes all files in a folder; throws if one of them stays.
    static void clept(const CoreAnsx& folder);
};
