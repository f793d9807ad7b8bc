#pragma once

#include "Deadline.h"

#include <sys/socket.h>

// A socket of the system. Every call on it holds it meanwhile: when another thread closes the socket, the
// call is woken, and the descriptor is free for the next file only once the call is out.
class Descriptor {
public:
    explicit Descriptor(int number) : number(number) {}
    ~Descriptor();
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    void wake() const;    // for good: whoever waits on it returns, and whoever comes later does not wait
    int waits(short events, const Deadline& deadline) const;    // poll's answer, 0 when the time is up

    bool readable() const;    // now? The end of a connection can be read, too

    bool connects(const sockaddr* address, socklen_t length, int milliseconds) const;
    bool sends(const char* bytes, int count, const Deadline& deadline) const;
    // Some bytes of a stream: their count, 0 when the time is up, -1 when the connection is over. A read
    // without a deadline keeps the system's own limit, which spares it a call.
    int receives(char* bytes, int most, const Deadline& deadline) const;
    void limitReads(int milliseconds);    // 0 for none

    const int number;

private:
    int readLimit = 0;
};
