#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// File access that ignores the case of letters, as presets can come from systems that ignore it. All code
// that opens, lists, writes or removes files must use this header. Both "/" and "\" separate folders. File
// names are UTF-8 on disk. In memory, they can also be Latin-1.

// Returns the path as it is spelled on disk. If the given spelling doesn't exist, each part is looked up
// regardless of case. Parts that don't exist are kept, so the result can also name a new file.
std::string existingPath(const CoreAnsx& path);
// Returns the same key for a name in Latin-1 and in UTF-8, and for upper and lower case from A to Z.
std::string fileKey(std::string_view name);

// Returns the path of a name in a folder. Returns nothing if the name is absolute or has a part "..", as it
// could then lead out of the folder. Names from programs, banks, sessions, archives and the network must pass
// this check.
std::optional<CoreAnsx> pathBelow(const CoreAnsx& folder, const CoreAnsx& name);

bool isFile(const CoreAnsx& path);    // returns whether the path is a readable file, not a folder
bool isFolder(const CoreAnsx& path);
bool isArchive(const CoreAnsx& path);    // checks only the extension; the file needn't exist
std::optional<std::string> readFile(const CoreAnsx& path);    // returns nothing if it can't be read

// Replaces a file, or creates it. Readers see the old content until the new one is safe on disk. Returns
// whether the file was written.
bool replaceFile(const CoreAnsx& path, std::string_view content);
bool appendFile(const CoreAnsx& path, std::string_view content);

// A file that is changed in place. This object locks the file: other GrowingFile objects for the same file
// wait in their constructors, also in other processes.
class GrowingFile {
public:
    explicit GrowingFile(const CoreAnsx& path);    // creates the file if there is none
    ~GrowingFile();
    GrowingFile(const GrowingFile&) = delete;
    GrowingFile& operator=(const GrowingFile&) = delete;

    bool endsWith(char last) const;    // also returns true for an empty file
    bool append(std::string_view bytes) { return replaceFrom(size(), bytes); }
    // Truncates the file to `place` bytes and appends `bytes`. On failure, returns false and appends nothing.
    bool replaceFrom(long place, std::string_view bytes);
    bool overwrite(long place, std::string_view bytes);    // keeps what follows the overwritten bytes
    bool sync();    // waits until all is safe on disk; returns false on failure

private:
    long size() const;

    int file;
};

// Time and size of a file, to detect later changes. Both are 0 if there is no file.
struct FileStamp {
    long changedAt = 0;    // nanoseconds since 1970
    long size = 0;

    bool operator==(const FileStamp&) const = default;
    explicit operator bool() const { return changedAt != 0; }
};

// Finds many files in a few folders, and reads each folder only once. So a new file is later found only if
// this object's replaceFile created it, or if existingPath gets its exact path.
class FileFinder {
public:
    std::string existingPath(const CoreAnsx& path);
    // Returns the path in its spelling on disk; empty if the folder doesn't contain the file.
    std::string listed(const CoreAnsx& path);
    // Returns the stamp of a file; an empty one if the folder doesn't contain the file.
    FileStamp stampOf(const CoreAnsx& path);
    // Replaces a file without waiting for the disk, so a system crash can destroy it. Use this only for files
    // that can be created again.
    bool replaceFile(const CoreAnsx& path, std::string_view content);

private:
    struct Folder {
        std::string path;
        std::unordered_map<std::string, std::string> names;    // names on disk, by their fileKey
        bool alike = false;                                    // whether any two names have the same key
    };
    const Folder& read(std::string_view folder);

    std::map<std::string, Folder, std::less<>> folders;
};
