#pragma once

#include "Files.h"
#include "TemporaryFolder.h"

#include <cstdlib>

// Runs a shell command in a folder, and waits until it ends. The command can start the programs of this build
// by their names, and "$built" is the build folder.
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

    int status;          // exit status of the command, as std::system returns it
    std::string text;    // output of the command, errors included
};
