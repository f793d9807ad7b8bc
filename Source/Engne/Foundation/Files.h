#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// Files of systems that ignore letter case, on one that doesn't. Everything that opens, lists, writes or
// removes a file goes through here. "\" separates folders like "/". On disk names are UTF-8, in the house
// they may also be Latin-1.

// The path as it stands on disk: exactly so, or else each part regardless of case. Parts that exist in no
// spelling stay as given, so the answer also names a file that is yet to be written.
std::string existingPath(const CoreAnsx& path);
std::string fileKey(std::string_view name);    // the same for all spellings of one file's name

// The name below the folder; nothing when it is absolute or climbs out with "..". For every name that comes
// from a program, a bank, a session, an archive or a peer.
std::optional<CoreAnsx> pathBelow(const CoreAnsx& folder, const CoreAnsx& name);

bool isFile(const CoreAnsx& path);    // something that can be opened for reading and is no folder
bool isFolder(const CoreAnsx& path);
bool isArchive(const CoreAnsx& path);    // by its extension, whether it exists or not
std::optional<std::string> readFile(const CoreAnsx& path);

// Writes beside the file until all is safe on disk, then renames over it: a reader sees the old content or
// the new. False when that failed.
bool replaceFile(const CoreAnsx& path, std::string_view content);
bool appendFile(const CoreAnsx& path, std::string_view content);

// A file that is changed where it lies, by one at a time in all processes: the next one waits.
class GrowingFile {
public:
    explicit GrowingFile(const CoreAnsx& path);    // made when there is none
    ~GrowingFile();
    GrowingFile(const GrowingFile&) = delete;
    GrowingFile& operator=(const GrowingFile&) = delete;

    bool endsWith(char last) const;    // also when it is empty
    bool append(std::string_view bytes) { return replaceFrom(size(), bytes); }
    // What lied there and behind is gone, and of the new bytes nothing stays when they can't all be written.
    bool replaceFrom(long place, std::string_view bytes);
    bool overwrite(long place, std::string_view bytes);
    bool sync();    // all of it is safe on disk

private:
    long size() const;

    int file;
};

// What a file was like. Another time or size tells that it was changed since; none of both, that there is
// none.
struct FileStamp {
    long changedAt = 0;    // in nanoseconds
    long size = 0;

    bool operator==(const FileStamp&) const = default;
    explicit operator bool() const { return changedAt != 0; }
};

// The resolver for one piece of work with many files of a few folders: it reads a folder once. Names that
// come later it knows only when it wrote them itself.
class FileFinder {
public:
    std::string existingPath(const CoreAnsx& path);
    std::string
    listed(const CoreAnsx& path);               // as it stands on disk; empty when its folder doesn't list it
    FileStamp stampOf(const CoreAnsx& path);    // of a file that is listed
    // For what can be made again: it doesn't wait for the disk.
    bool replaceFile(const CoreAnsx& path, std::string_view content);

private:
    struct Folder {
        std::string path;
        std::unordered_map<std::string, std::string> names;    // as they stand on disk, by their keys
        bool alike = false;                                    // some differ in letter case only
    };
    const Folder& read(std::string_view folder);

    std::map<std::string, Folder, std::less<>> folders;
};
