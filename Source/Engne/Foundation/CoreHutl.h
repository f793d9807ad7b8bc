#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

// Utilities for folders and dates, and to find the plug-in's bundle.
class CoreHutl {
public:
    // Returns whether a name matches a pattern with "*" and "?", regardless of case.
    static bool match(const CoreAnsx& name, const CoreAnsx& pattern);

    // Lists the files of a folder that match `pattern`, then the subfolders that match `folderPattern`, both
    // sorted by name. If `folderPattern` is "" or "0", lists no subfolders.
    static void readr(const CoreAnsx& folder, const CoreAnsx& pattern, CoreArry<CoreAnsx>& names, int& count,
                      const CoreAnsx& folderPattern);

    // Returns when a file was changed, in seconds since 1970; 0 if there is no such file.
    static double getst(const CoreAnsx& path);
    static double date_();    // returns the time now, in days since 1899-12-30
    static double cpucd();    // returns the time of the steady clock, in its ticks

    // Returns the name of the plug-in's bundle, which contains this code. Sets `folder` to the folder that
    // contains the bundle.
    static CoreAnsx appnm(CoreAnsx& folder);
};
