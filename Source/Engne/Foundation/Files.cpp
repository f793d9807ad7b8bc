#include "Files.h"

#include "CoreButl.h"
#include "Latin1.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr mode_t newFileMode = 0664;    // permissions of new files, before the user's umask

std::string withSlashes(const CoreAnsx& path)
{
    std::string slashed = path.str();
    std::replace(slashed.begin(), slashed.end(), '\\', '/');
    return slashed;
}

struct Parted {
    std::string_view folder;    // empty, or ends with "/"
    std::string_view name;
};
Parted parted(std::string_view path)
{
    const size_t nameStart = path.rfind('/') + 1;    // npos + 1 is 0
    return {path.substr(0, nameStart), path.substr(nameStart)};
}

bool exists(const std::string& path)
{
    std::error_code error;
    return fs::exists(path, error);
}

// Writes all bytes at `place`, or at the file's current position if `place` is -1.
bool writeAll(int file, std::string_view content, long place = -1)
{
    while (!content.empty()) {
        const ssize_t written = place < 0 ? ::write(file, content.data(), content.size())
                                          : ::pwrite(file, content.data(), content.size(), place);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        content.remove_prefix(written);
        place += place < 0 ? 0 : written;
    }
    return true;
}

bool synced(int file)
{
    return ::fsync(file) == 0 || errno == EINVAL;    // some file systems don't support fsync
}

// Returns whether the path still leads to the open file.
bool isAt(const std::string& path, int file)
{
    struct stat opened {};
    struct stat named {};
    return ::fstat(file, &opened) == 0 && ::stat(path.c_str(), &named) == 0 &&
           opened.st_ino == named.st_ino && opened.st_dev == named.st_dev;
}

bool lockIfFree(int file)
{
    return ::flock(file, LOCK_EX | LOCK_NB) == 0;
}

// A temporary file in the folder of the file that it will replace. Its writer locks it. The lock ends with
// the process, so the next writer recognises the file of a killed process, and removes it.
class FileBeside {
public:
    explicit FileBeside(const fs::path& target)
    {
        constexpr int usualWriters = 2;    // number of names that are always checked for abandoned files
        const std::string start =
            ".writing-" + std::to_string(std::hash<std::string>()(target.filename())) + "-";
        bool done = false;
        for (int writer = 0; writer < usualWriters || !done; ++writer) {
            const std::string name = target.parent_path() / (start + std::to_string(writer));
            removeIfAbandoned(name);
            done = done || create(name);
        }
    }
    ~FileBeside()
    {
        if (file >= 0 && !renamed)
            ::unlink(path.c_str());
        if (file >= 0)
            ::close(file);
    }
    FileBeside(const FileBeside&) = delete;
    FileBeside& operator=(const FileBeside&) = delete;

    bool renameTo(const fs::path& target)
    {
        renamed = ::rename(path.c_str(), target.c_str()) == 0;
        return renamed;
    }

    int file = -1;

private:
    static void removeIfAbandoned(const std::string& name)
    {
        const int left = ::open(name.c_str(), O_RDONLY | O_CLOEXEC);
        if (left < 0)
            return;
        if (lockIfFree(left) && isAt(name, left))
            ::unlink(name.c_str());
        ::close(left);
    }
    bool create(const std::string& name)    // returns false if another name must be tried
    {
        path = name;
        file = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, newFileMode);
        if (file < 0)
            return errno != EEXIST;
        if (lockIfFree(file) && isAt(name, file))
            return true;
        ::close(file);    // another writer has mistaken the new file for an abandoned one
        file = -1;
        return false;
    }

    std::string path;
    bool renamed = false;
};

bool replaceFoundFile(fs::path target, std::string_view content, bool waitForDisk)
{
    std::error_code error;
    if (target.empty() || fs::is_directory(target, error))
        return false;
    if (fs::is_symlink(target, error))    // keeps the link, and replaces the file that it leads to
        target = fs::weakly_canonical(target, error);

    struct stat before {};
    const bool isNew = ::stat(target.c_str(), &before) != 0;
    constexpr mode_t writable = S_IWUSR | S_IWGRP | S_IWOTH;
    if (!isNew && (before.st_mode & writable) == 0)    // never replaces a read-only file
        return false;
    FileBeside beside(target);
    return beside.file >= 0 && writeAll(beside.file, content) &&
           (isNew || ::fchmod(beside.file, before.st_mode & 07777) == 0) &&
           (!waitForDisk || synced(beside.file)) && beside.renameTo(target);
}

}

std::string fileKey(std::string_view name)
{
    std::string key = fromUtf8(name);
    std::ranges::transform(key, key.begin(), upperCase);
    return key;
}

std::string existingPath(const CoreAnsx& path)
{
    return FileFinder().existingPath(path);
}

std::optional<CoreAnsx> pathBelow(const CoreAnsx& folder, const CoreAnsx& name)
{
    const std::string asked = withSlashes(name);
    if (asked.starts_with('/') || asked.find('\0') != std::string::npos)
        return {};
    if (asked == ".." || asked.starts_with("../") || asked.ends_with("/..") ||
        asked.find("/../") != asked.npos)
        return {};
    return folder + name;
}

bool isFile(const CoreAnsx& path)
{
    const std::string found = existingPath(path);
    std::error_code error;
    return !found.empty() && !fs::is_directory(found, error) && ::access(found.c_str(), R_OK) == 0;
}

bool isFolder(const CoreAnsx& path)
{
    std::error_code error;
    return fs::is_directory(existingPath(path), error);
}

bool isArchive(const CoreAnsx& path)
{
    return CoreButl::getfx(path) == CoreButl::sCextv2s;
}

std::optional<std::string> readFile(const CoreAnsx& path)
{
    const std::string found = existingPath(path);
    const int file = ::open(found.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return {};

    struct stat about {};
    std::optional<std::string> content;
    if (::fstat(file, &about) == 0 && !S_ISDIR(about.st_mode)) {
        content.emplace(std::max<off_t>(about.st_size, 0), '\0');
        size_t filled = 0;
        char more[4096];
        for (;;) {    // pipes and growing files can have more bytes than `st_size`
            const bool inPlace = filled < content->size();
            const ssize_t count = ::read(file, inPlace ? content->data() + filled : more,
                                         inPlace ? content->size() - filled : sizeof more);
            if (count < 0 && errno == EINTR)
                continue;
            if (count <= 0) {
                content->resize(filled);
                if (count < 0)
                    content.reset();    // the disk fails, and a part of the file could pass for all of it
                break;
            }
            if (!inPlace)
                content->append(more, count);
            filled += count;
        }
    }
    ::close(file);
    return content;
}

bool replaceFile(const CoreAnsx& path, std::string_view content)
{
    return replaceFoundFile(existingPath(path), content, true);
}

bool appendFile(const CoreAnsx& path, std::string_view content)
{
    const int file =
        ::open(existingPath(path).c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, newFileMode);
    if (file < 0)
        return false;
    const bool written = writeAll(file, content);
    return ::close(file) == 0 && written;
}

GrowingFile::GrowingFile(const CoreAnsx& path)
{
    const std::string found = existingPath(path);
    do {
        file = ::open(found.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, newFileMode);
        if (file < 0)
            return;
        while (::flock(file, LOCK_EX) != 0 && errno == EINTR) {
        }
    } while (!isAt(found, file) && ::close(file) == 0);    // repeats if the file was replaced before the lock
}

GrowingFile::~GrowingFile()
{
    if (file >= 0)
        ::close(file);
}

long GrowingFile::size() const
{
    struct stat about {};
    return ::fstat(file, &about) == 0 ? about.st_size : 0;
}

bool GrowingFile::endsWith(char last) const
{
    char found = last;
    return size() == 0 || (::pread(file, &found, 1, size() - 1) == 1 && found == last);
}

bool GrowingFile::replaceFrom(long place, std::string_view bytes)
{
    if (::ftruncate(file, place) == 0 && writeAll(file, bytes, place))
        return true;
    std::ignore = ::ftruncate(file, place);
    return false;
}

bool GrowingFile::overwrite(long place, std::string_view bytes)
{
    return writeAll(file, bytes, place);
}

bool GrowingFile::sync()
{
    return synced(file);
}

std::string FileFinder::existingPath(const CoreAnsx& path)
{
    const std::string asked = withSlashes(path);
    if (asked.empty() || asked.size() > PATH_MAX || exists(asked))
        return asked;
    if (asked.ends_with('/'))
        return existingPath(asked.substr(0, asked.size() - 1)) + "/";
    const auto [folder, name] = parted(asked);
    const std::string found = folder.empty() ? "" : existingPath(folder);
    const std::string there = listed(found + std::string(name));
    return there != "" ? there : found + toUtf8(name);
}

std::string FileFinder::listed(const CoreAnsx& path)
{
    if (path.str().find('\\') != std::string::npos)
        return listed(withSlashes(path));
    const auto [folder, name] = parted(path);
    const Folder& all = read(folder);
    const auto found = all.names.find(fileKey(name));
    if (found == all.names.end())
        return {};
    if (all.alike && exists(all.path + std::string(name)))
        return all.path + std::string(name);
    return all.path + found->second;
}

const FileFinder::Folder& FileFinder::read(std::string_view path)
{
    const auto known = folders.find(path);
    if (known != folders.end())
        return known->second;

    Folder folder;
    folder.path = existingPath(path);
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(::opendir(path.empty() ? "." : folder.path.c_str()),
                                                      ::closedir);
    while (const dirent* entry = entries ? ::readdir(entries.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        std::string& first = folder.names[fileKey(name)];
        folder.alike |= !first.empty();
        if (first.empty() || name < first)
            first = name;
    }
    return folders.emplace(path, std::move(folder)).first->second;
}

FileStamp FileFinder::stampOf(const CoreAnsx& path)
{
    struct stat about {};
    const std::string found = listed(path);
    if (found.empty() || ::stat(found.c_str(), &about) != 0)
        return {};
    return {about.st_mtim.tv_sec * 1'000'000'000 + about.st_mtim.tv_nsec, about.st_size};
}

bool FileFinder::replaceFile(const CoreAnsx& path, std::string_view content)
{
    const std::string target = existingPath(path);
    if (!replaceFoundFile(target, content, false))
        return false;
    const auto [folder, name] = parted(target);
    const auto place = folders.find(folder);
    if (place != folders.end())
        place->second.names.try_emplace(fileKey(name), name);
    return true;
}
