#pragma once

#include "Files.h"
#include "TemporaryFolder.h"

#include <cstdlib>

// One of the commands that are built beside the tests, run in a folder by the shell.
struct BuiltCommand {
    BuiltCommand(const TemporaryFolder& folder, const std::string& command)
    {
        const auto programs = std::filesystem::canonical("/proc/self/exe").parent_path();
        const std::string output = folder / "output";
        status = std::system(
            ("cd '" + folder.path.string() + "' && '" + programs.string() + "/'" + command + " >output 2>&1")
                .c_str());
        text = readFile(output).value_or("");
    }

    int status;
    std::string text;    // all that it said
};
