#pragma once

#include "CoreAnsx.h"

// Small services of the operating system.
class CoreXutl {
public:
    static void sleep(int milliseconds);    // waits; 0 only yields to other threads
    static double ttime();                  // returns the time of the wall clock, in days since 1970
    static int getpi();                     // returns the id of this process
    static unsigned long getti();           // returns the id of the calling thread

    static int crdir(const CoreAnsx& path);     // creates one folder; returns 0 if that succeeded
    static bool delfl(const CoreAnsx& path);    // removes a file; returns whether that succeeded
    static bool ispvl(const CoreAnsx& path);    // returns whether there is such a folder
    static CoreAnsx getus(bool home);           // returns the variable HOME or USER; empty if it isn't set
};
