#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"
#include "CoreNode.h"

#include <array>

// What a program library is told when it is made. Sub-paths end with a "/" and lie below each data path.
struct LibrarySetup {
    CoreAnsx dataPath;
    CoreArry<CoreAnsx> moreDataPaths;    // searched after it, in their order
    CoreAnsx setupSubPath;
    CoreAnsx programSubPath;
    CoreAnsx vectorSubPath;
    CoreAnsx cacheSubPath;
    CoreAnsx veltaSubPath;             // program archives, ".V2S"
    CoreAnsx veltaPluginSubPath;       // plug-in descriptors
    CoreAnsx veltaPluginPath = "0";    // a complete folder with more of them; "0" for none
    bool wholeCategories = false;      // otherwise they are cut to three letters
    bool cached = false;               // keeps what programs are, so that the next start needn't read them
    bool secondLevel = false;          // keeps all of that in one file, too
    bool cacheRows = false;            // the cache's files hold rows instead of XML
    int compactionThreshold = 0;       // how many outdated rows that one file may hold

    CoreAnsx category(const CoreAnsx& text) const;    // as slots hold it: trimmed, upper case, cut
    std::array<CoreAnsx, 3> categoriesOf(const CoreNode& program) const;    // the same, all of them
};
