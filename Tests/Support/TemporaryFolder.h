#pragma once

#include <filesystem>
#include <stdlib.h>
#include <string>

// An empty folder of a test's own; it goes, with all that is in it, when the test ends.
class TemporaryFolder {
public:
    TemporaryFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "test.XXXXXX";
        path = mkdtemp(name.data());
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::string operator/(const std::string& name) const { return path / name; }

    std::filesystem::path path;
};
