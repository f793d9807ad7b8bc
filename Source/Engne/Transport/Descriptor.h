#pragma once

#include "Deadline.h"

#include <atomic>
#include <sys/socket.h>

// Owns a socket of the operating system. Each call that uses the socket holds a shared pointer to the
// Descriptor (CoreSckl::held). So when another thread closes the socket, waiting calls are woken, and the
// system reuses the socket's number only after they have returned.
class Descriptor {
public:
    explicit Descriptor(int number) : number(number) {}
    ~Descriptor();
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    // Shuts the socket down: calls that wait return, and later calls don't wait. Removes the file of a local
    // server.
    void wake() const;
    // Waits for `events`, a set of poll's flags. Returns the flags that poll reports, which can include
    // POLLHUP and POLLERR, or 0 at the deadline.
    int waits(short events, const Deadline& deadline) const;

    bool readable() const;    // returns whether there are bytes to read, or the connection has ended

    bool connects(const sockaddr* address, socklen_t length, int milliseconds) const;
    bool sends(const char* bytes, int count, const Deadline& deadline) const;
    // Reads at most `most` bytes of a stream. Returns their number, 0 at the deadline, or -1 if the
    // connection has ended. Without a deadline, the time limit set by limitReads applies.
    int receives(char* bytes, int most, const Deadline& deadline) const;
    void limitReads(int milliseconds);    // sets the time limit for reads without a deadline; 0: no limit

    const int number;
    std::atomic<ino_t> file = 0;    // inode of a local server's file; 0 for other sockets

private:
    int readLimit = 0;
};
