#pragma once

#include "Deadline.h"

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

    void wake() const;    // shuts the socket down: calls that wait return, and later calls don't wait
    // Waits for these `events` of poll. Returns what came, also POLLHUP or POLLERR, or 0 at the deadline.
    int waits(short events, const Deadline& deadline) const;

    bool readable() const;    // returns whether a read wouldn't wait; also true at the end of the connection

    bool connects(const sockaddr* address, socklen_t length, int milliseconds) const;
    bool sends(const char* bytes, int count, const Deadline& deadline) const;
    // Reads at most `most` bytes of a stream. Returns their count, 0 at the deadline, or -1 when the
    // connection is over. If the deadline never comes, the limit set by limitReads holds.
    int receives(char* bytes, int most, const Deadline& deadline) const;
    void limitReads(int milliseconds);    // sets the time limit for reads without a deadline; 0: no limit

    const int number;

private:
    int readLimit = 0;
};
