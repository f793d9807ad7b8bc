#include "CoreVfle.h"

#include "Files.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The stamp includes the ctime, which changes even when a tool restores the time of the last write.
std::string stampOf(const struct stat& about)
{
    std::string stamp;
    for (const long part :
         {static_cast<long>(about.st_dev), static_cast<long>(about.st_ino), static_cast<long>(about.st_size),
          static_cast<long>(about.st_mtim.tv_sec), static_cast<long>(about.st_mtim.tv_nsec),
          static_cast<long>(about.st_ctim.tv_sec), static_cast<long>(about.st_ctim.tv_nsec)})
        stamp += std::to_string(part) + " ";
    return stamp;
}

// Returns whether the file's next change is sure to change its stamp. Some file systems store times in steps
// of two seconds, so quick changes can have the same stamp.
bool nextChangeShows(const struct stat& about)
{
    constexpr long coarsest = 2;    // seconds
    return ::time(nullptr) - std::max(about.st_mtim.tv_sec, about.st_ctim.tv_sec) > coarsest;
}

}

struct CoreVfle::Descriptor {
    explicit Descriptor(int number) : number(number) {}
    ~Descriptor() { ::close(number); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    const int number;
    long size = 0;
    std::string stamp;
    bool stampIsReliable = false;
};

CoreVfle::CoreVfle(std::string content) : memory(std::make_shared<std::string>(std::move(content))) {}

CoreSptr<CoreVfle> CoreVfle::open_(const CoreAnsx& path)
{
    const int number = ::open(existingPath(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (number < 0)
        return {};
    auto opened = std::make_shared<CoreVfle>();
    opened->memory.reset();
    opened->file = std::make_shared<Descriptor>(number);
    struct stat about {};
    if (::fstat(number, &about) != 0 || !S_ISREG(about.st_mode))
        return {};
    opened->file->size = about.st_size;
    opened->file->stamp = stampOf(about);
    opened->file->stampIsReliable = nextChangeShows(about);
    return opened;
}

long CoreVfle::size() const
{
    if (length >= 0)
        return length;
    return memory ? static_cast<long>(memory->size()) : file->size;
}

long CoreVfle::vread(void* to, long count)
{
    count = std::clamp(count, 0L, size() - position);
    long done = 0;
    if (memory) {
        std::memcpy(to, memory->data() + start + position, count);
        done = count;
    }
    while (done < count) {
        const ssize_t got =
            ::pread(file->number, static_cast<char*>(to) + done, count - done, start + position + done);
        if (got < 0 && errno == EINTR)
            continue;
        if (got <= 0)
            break;
        done += got;
    }
    position += done;
    return done;
}

void CoreVfle::vwrte(const void* from, long count)
{
    if (!memory || length >= 0 || count <= 0)
        return;
    if (position + count > size())
        memory->resize(position + count);
    std::memcpy(memory->data() + position, from, count);
    position += count;
}

void CoreVfle::vseek(long to)
{
    position = std::clamp(to, 0L, size());
}

const char* CoreVfle::data() const
{
    return memory ? memory->data() + start : nullptr;
}

std::string CoreVfle::stamp() const
{
    return file ? file->stamp : std::string();
}

bool CoreVfle::stampIsReliable() const
{
    return file && file->stampIsReliable;
}

std::string CoreVfle::rest()
{
    std::string bytes(size() - position, '\0');
    bytes.resize(vread(bytes.data(), static_cast<long>(bytes.size())));
    return bytes;
}

CoreSptr<CoreVfle> CoreVfle::part(long partStart, long partSize) const
{
    if (partStart < 0 || partSize < 0 || partStart > size() || partSize > size() - partStart)
        return {};
    auto window = std::make_shared<CoreVfle>(*this);
    window->start = start + partStart;
    window->length = partSize;
    window->position = 0;
    return window;
}
