#pragma once

#include "Descriptor.h"

#include <cstdint>
#include <netinet/in.h>
#include <optional>
#include <string_view>

// Makes an ordered stream of bytes from datagrams. Each datagram has a number, and is sent again if the peer
// doesn't acknowledge it. The two ends take turns in sending, and an end acknowledges only during calls of
// these operations. The socket (CoreSckt) owns the descriptor, and passes it to each call.
class CoreUdpl {
public:
    // `patience`: milliseconds for which an unacknowledged datagram is sent again, before the call fails. The
    // object keeps the reference, so that the caller can change the time later.
    explicit CoreUdpl(const int& patience) : patience(patience) {}

    // A client calls cnnct with the address where the server waits in accpt. The server then calls `answer`
    // on a new socket. From then on, the client exchanges datagrams with that socket.
    bool cnnct(const Descriptor& descriptor, const sockaddr_in& listener);
    bool accpt(const Descriptor& descriptor, sockaddr_in& client);    // gives up after two seconds
    bool answer(const Descriptor& descriptor, const sockaddr_in& client);

    // Sends `count` bytes, and returns whether the peer has acknowledged them all.
    bool send_(const Descriptor& descriptor, const char* bytes, int count);
    // Reads at most `most` bytes of the stream. Returns their number, or 0 at the deadline or when the socket
    // was closed.
    int recv_(const Descriptor& descriptor, char* bytes, int most, const Deadline& deadline);

private:
    enum Type : std::int32_t { connect, data, acknowledgement, lastData };
    struct Head {
        char tag[4];
        std::int32_t length;     // size of the whole datagram, in bytes
        std::uint32_t number;    // number of this datagram, or of the datagram that it acknowledges
        std::int32_t type;
    };
    struct Datagram {
        Head head;
        char payload[8192 - sizeof(Head)];
    };

    void startWith(const sockaddr_in& peer);
    void prepare(Type type, const char* payload, int count);
    bool deliver(const Descriptor& descriptor);    // sends `outgoing`; returns whether it was acknowledged
    bool next(const Descriptor& descriptor, const Deadline& deadline, sockaddr_in& sender);
    int tries() const;
    bool acknowledged() const;
    void keep(const Descriptor& descriptor, const sockaddr_in& sender);

    const int& patience;
    sockaddr_in peer = {};       // expected sender; an address or port of 0 matches any
    std::uint32_t number = 0;    // number of the next datagram that the peer has to acknowledge
    std::optional<std::uint32_t> lastReceived;    // number of the last datagram received; empty if none
    Datagram outgoing;
    Datagram incoming;
    char kept[sizeof Datagram::payload];
    std::string_view unread;    // part of `kept` that recv_ hasn't returned yet
};
