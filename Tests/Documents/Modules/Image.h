#pragma once

#include "Files.h"

#include <filesystem>

// One of the modules that are built here, 1 or 2, unsigned.
inline std::string moduleImage(int version)
{
    const auto program = std::filesystem::canonical("/proc/self/exe").parent_path();
    return *readFile((program / ("../lib/libModule" + std::to_string(version) + ".so")).string());
}
