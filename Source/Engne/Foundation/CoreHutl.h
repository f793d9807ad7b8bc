#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

// Folders, dates and the plug-in's own place.
class CoreHutl {
public:
    static bool match(const CoreAnsx& name, const CoreAnsx& pattern);    // "*" and "?", regardless of case

    // The sorted names of the files directly in the folder that match, then of the folders that match the
    // folder pattern, unless that is "0" or empty.
    static void readr(const CoreAnsx& folder, const CoreAnsx& pattern, CoreArry<CoreAnsx>& names, int& count,
                      const CoreAnsx& folderPattern);

    static double getst(const CoreAnsx& path);    // when the file was changed, in seconds; 0 without a file
    static double date_();                        // now, as days since 1899-12-30
    static double cpucd();                        // ticks of a clock that only runs forward

    // The name of the bundle that this code was loaded from; its folder goes into the argument.
    static CoreAnsx appnm(CoreAnsx& folder);
};
