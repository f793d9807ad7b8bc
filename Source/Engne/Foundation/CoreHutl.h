#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

// Utilities for folders and dates, and to find the plug-in's bundle.
class CoreHutl {
public:
    // Returns whether a name matches a pattern with "*" and "?", regardless of case.
    static bool match(const CoreAnsx& name, const CoreAnsx& pattern);

    // Lists the files of a folder that match the pattern, then the subfolders that match the folder pattern
    // ("0" or "": none), both sorted by name.
    static void readr(const CoreAnsx& folder, const CoreAnsx& pattern, CoreArry<CoreAnsx>& names, int& count,
                      const CoreAnsx& folderPattern);

    // Returns when a file was changed, in seconds since 1970; 0 if there is no such file.
    static double getst(const CoreAnsx& path);
    static double date_();    // returns the time now, in days since 1899-12-30
    static double cpucd();    // returns the time of the steady clock, in its ticks

    // Returns the name of the bundle that contains this code, and sets `folder` to where the bundle lies.
    static CoreAnsx appnm(CoreAnsx& folder);
};
