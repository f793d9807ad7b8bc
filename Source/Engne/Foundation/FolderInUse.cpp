#include "FolderInUse.h"

#include "Files.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FolderInUse::FolderInUse(const CoreAnsx& path)
    : folder(::open(existingPath(path).c_str(), O_RDONLY | O_CLOEXEC))
{
    while (folder >= 0 && ::flock(folder, LOCK_EX) != 0 && errno == EINTR) {
    }
}

FolderInUse::~FolderInUse()
{
    if (folder >= 0)
        ::close(folder);
}
