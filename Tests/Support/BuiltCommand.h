#pragma once

#include "Files.h"
#include "TemporaryFolder.h"

#include <cstdlib>

// A shell's command in a folder. The programs that are built beside the tests are found by their names.
struct BuiltCommand {
    BuiltCommand(const TemporaryFolder& folder, const std::string& command)
    {
        const auto programs = std::filesystem::canonical("/proc/self/exe").parent_path();
        const std::string output = folder / "output";
        status = std::system(("export PATH='" + programs.string() + "':\"$PATH\"; cd '" +
                              folder.path.string() + "' && " + command + " >output 2>&1")
                                 .c_str());
        text = readFile(output).value_or("");
    }

    int status;
    std::string text;    // all that it said
};
