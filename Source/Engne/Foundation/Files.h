#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// File access that ignores letter case, as the programs of the library come from systems that do so. Code
// that opens, lists, writes or removes files has to go through here. "\" separates folders like "/". Names
// are UTF-8 on disk, and may also be Latin-1 in memory.

// Returns the path as it is spelled on disk. If the given spelling doesn't exist, each part is looked up
// regardless of case. Parts that don't exist are kept, so the result can also name a new file.
std::string existingPath(const CoreAnsx& path);
// Returns the same key for a name in Latin-1 and in UTF-8, and for upper and lower case from A to Z.
std::string fileKey(std::string_view name);

// Returns the path of a name in a folder; nothing if the name is absolute or has a part "..". Needed for
// every name that comes from a program, a bank, a session, an archive or a peer.
std::optional<CoreAnsx> pathBelow(const CoreAnsx& folder, const CoreAnsx& name);

bool isFile(const CoreAnsx& path);    // returns whether the path is a readable file, and no folder
bool isFolder(const CoreAnsx& path);
bool isArchive(const CoreAnsx& path);    // judges by the extension; the file needn't exist
std::optional<std::string> readFile(const CoreAnsx& path);    // returns nothing if it can't be read

// Replaces a file, or creates it. Readers see the old content until the new one is safe on disk. Returns
// whether the file was written.
bool replaceFile(const CoreAnsx& path, std::string_view content);
bool appendFile(const CoreAnsx& path, std::string_view content);

// A file that is changed in place. While this object exists, others for the same file wait in their
// constructors, also in other processes.
class GrowingFile {
public:
    explicit GrowingFile(const CoreAnsx& path);    // creates the file if there is none
    ~GrowingFile();
    GrowingFile(const GrowingFile&) = delete;
    GrowingFile& operator=(const GrowingFile&) = delete;

    bool endsWith(char last) const;    // also returns true for an empty file
    bool append(std::string_view bytes) { return replaceFrom(size(), bytes); }
    // Cuts the file off at `place`, and appends all bytes, or none on failure. Returns whether they were
    // written.
    bool replaceFrom(long place, std::string_view bytes);
    bool overwrite(long place, std::string_view bytes);    // keeps what follows the overwritten bytes
    bool sync();    // waits until all is safe on disk; returns false on failure

private:
    long size() const;

    int file;
};

// The state of a file, to tell later whether it has changed. Without a file, both numbers are 0.
struct FileStamp {
    long changedAt = 0;    // nanoseconds since 1970
    long size = 0;

    bool operator==(const FileStamp&) const = default;
    explicit operator bool() const { return changedAt != 0; }
};

// Finds files for a task with many files in a few folders: it reads each folder only once. Files that are
// created later are found if its own replaceFile has written them. Others are only found by existingPath,
// with their exact path.
class FileFinder {
public:
    std::string existingPath(const CoreAnsx& path);
    // Returns the path in its spelling on disk; empty if the folder doesn't contain the file.
    std::string listed(const CoreAnsx& path);
    // Returns the stamp of a file; an empty one if the folder doesn't contain the file.
    FileStamp stampOf(const CoreAnsx& path);
    // Replaces a file without waiting for the disk: for files that can be made again.
    bool replaceFile(const CoreAnsx& path, std::string_view content);

private:
    struct Folder {
        std::string path;
        std::unordered_map<std::string, std::string> names;    // spelling on disk, by fileKey
        bool alike = false;                                    // some names have the same key
    };
    const Folder& read(std::string_view folder);

    std::map<std::string, Folder, std::less<>> folders;
};
