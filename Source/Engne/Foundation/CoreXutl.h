#pragma once

#include "CoreAnsx.h"

// Small services of the system.
class CoreXutl {
public:
    static void sleep(int milliseconds);    // 0 yields the processor
    static double ttime();                  // the wall clock as days since 1970
    static int getpi();                     // the process
    static unsigned long getti();           // the calling thread

    static int crdir(const CoreAnsx& path);     // makes one folder; 0 when that succeeded
    static bool delfl(const CoreAnsx& path);    // removes a file
    static bool ispvl(const CoreAnsx& path);    // is there such a folder?
    static CoreAnsx getus(bool home);           // the variable HOME or USER, empty when it is not set
};
