#pragma once

#include <fstream>
#include <unistd.h>

inline long residentBytes()
{
    long size = 0, pages = 0;
    std::ifstream("/proc/self/statm") >> size >> pages;
    return pages * sysconf(_SC_PAGESIZE);
}
