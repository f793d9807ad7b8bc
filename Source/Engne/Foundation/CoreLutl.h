#pragma once

#include "CoreAnsx.h"

// Whole paths of folders.
class CoreLutl {
public:
    static bool crtpt(const CoreAnsx& path);    // makes every folder along the path; is it there now?
    static bool uncpt(const CoreAnsx& path) { return crtpt(path); }
    static void clept(const CoreAnsx& folder);    // removes the folder's files; throws for one that stays
};
