#include "Descriptor.h"

#include "Addresses.h"

#include <cerrno>
#include <poll.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

timeval inSeconds(int milliseconds)
{
    return {milliseconds / 1000, milliseconds % 1000 * 1000};
}

}

Descriptor::~Descriptor()
{
    ::close(number);
}

void Descriptor::wake() const
{
    // Remove the file before the shutdown: until then, other servers leave it alone. If somebody has removed
    // it already, a newer server's file can be there.
    sockaddr_un address = {};
    socklen_t length = sizeof address;
    struct stat found {};
    if (file != 0 && ::getsockname(number, generic(address), &length) == 0 &&
        ::stat(address.sun_path, &found) == 0 && found.st_ino == file)
        ::unlink(address.sun_path);
    ::shutdown(number, SHUT_RDWR);
}

int Descriptor::waits(short events, const Deadline& deadline) const
{
    pollfd awaited = {number, events, 0};
    while (const int milliseconds = deadline.remaining()) {
        const int ready = ::poll(&awaited, 1, milliseconds);
        if (ready > 0)
            return awaited.revents;
        if (ready < 0 && errno != EINTR)
            return POLLERR;
    }
    return 0;
}

bool Descriptor::readable() const
{
    pollfd asked = {number, POLLIN, 0};
    return ::poll(&asked, 1, 0) > 0;
}

void Descriptor::limitReads(int milliseconds)
{
    if (milliseconds == readLimit)
        return;
    const timeval limit = inSeconds(milliseconds);
    ::setsockopt(number, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    readLimit = milliseconds;
}

bool Descriptor::connects(const sockaddr* address, socklen_t length, int milliseconds) const
{
    const timeval limit = inSeconds(milliseconds);
    ::setsockopt(number, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    while (::connect(number, address, length) != 0)
        if (errno != EINTR)
            return errno == EISCONN;    // the connection was made while a signal was handled
    return true;
}

bool Descriptor::sends(const char* bytes, int count, const Deadline& deadline) const
{
    while (count > 0) {
        const ssize_t sent = ::send(number, bytes, count, MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent >= 0) {
            bytes += sent;
            count -= static_cast<int>(sent);
        } else if (errno == EAGAIN) {
            if (!waits(POLLOUT, deadline))
                return false;
        } else if (errno != EINTR) {
            return false;
        }
    }
    return true;
}

int Descriptor::receives(char* bytes, int most, const Deadline& deadline) const
{
    for (;;) {
        if (deadline.comes() && !waits(POLLIN, deadline))
            return 0;
        const ssize_t count = ::recv(number, bytes, most, deadline.comes() ? MSG_DONTWAIT : 0);
        if (count > 0)
            return static_cast<int>(count);
        if (count == 0 || (errno != EINTR && errno != EAGAIN))
            return -1;
        if (errno == EAGAIN && !deadline.comes())
            return 0;
    }
}
