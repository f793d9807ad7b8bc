#pragma once

#include "Files.h"
#include "TemporaryFolder.h"

#include <cstdlib>

// A shell's command in a folder. The programs that are built beside the tests are found by their names, and
// what else is built in "$built".
struct BuiltCommand {
    BuiltCommand(const TemporaryFolder& folder, const std::string& command)
    {
        const auto program = std::filesystem::canonical("/proc/self/exe");
        setenv("built", program.parent_path().parent_path().c_str(), 1);
        setenv("folder", folder.path.c_str(), 1);
        status = std::system(
            ("PATH=\"$built/bin:$PATH\"; cd \"$folder\" && " + command + " >output 2>&1").c_str());
        text = readFile(folder / "output").value_or("");
    }

    int status;
    std::string text;    // all that it said
};
