#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"
#include "CoreNode.h"

#include <array>

// The settings of a program library. Sub-paths end with a "/", and name folders below each data path.
struct LibrarySetup {
    CoreAnsx dataPath;
    CoreArry<CoreAnsx> moreDataPaths;    // data paths that are searched after `dataPath`, in this order
    CoreAnsx setupSubPath;               // folder of the program lists
    CoreAnsx programSubPath;
    CoreAnsx vectorSubPath;
    CoreAnsx cacheSubPath;
    CoreAnsx veltaSubPath;             // folder of the program archives, ".V2S"
    CoreAnsx veltaPluginSubPath;       // folder of the descriptors, the files of multi-chain programs
    CoreAnsx veltaPluginPath = "0";    // full path of another folder of descriptors, or "0"
    bool wholeCategories = false;      // whether categories are kept whole, not cut to three letters
    bool cached = false;         // whether there is a cache, so that the next start needn't read all programs
    bool secondLevel = false;    // whether the cache has a second level: a single file with all programs
    bool cacheRows = false;      // whether the cache's files hold rows instead of XML
    int compactionThreshold = 0;    // outdated rows that the second level may have before it is rewritten

    // Returns a category as slots hold it: trimmed, in upper case, and cut to three letters unless
    // `wholeCategories` is set.
    CoreAnsx category(const CoreAnsx& text) const;
    std::array<CoreAnsx, 3> categoriesOf(const CoreNode& program) const;
};
