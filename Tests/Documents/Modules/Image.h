#pragma once

#include "Files.h"

#include <filesystem>

// Returns the content of a test module's file, without a signature. `version` is 1 or 2.
inline std::string moduleImage(int version)
{
    const auto program = std::filesystem::canonical("/proc/self/exe").parent_path();
    return *readFile((program / ("../lib/libModule" + std::to_string(version) + ".so")).string());
}
