#pragma once

#include "Descriptor.h"

#include <cstdint>
#include <netinet/in.h>
#include <optional>
#include <string_view>

// Makes an ordered stream of bytes from datagrams: each has a number and is sent again until the peer has
// acknowledged it. The two ends take turns, and an end acknowledges only while it is in a call. The socket
// owns the descriptor and hands it in.
class CoreUdpl {
public:
    // In milliseconds, as it is at the time: it fails what is sent again and again for so long.
    explicit CoreUdpl(const int& patience) : patience(patience) {}

    // A client connects to the address where a server accepts. The server then answers from a socket made
    // for this client, and that is the client's peer from then on.
    bool cnnct(const Descriptor& descriptor, const sockaddr_in& listener);
    bool accpt(const Descriptor& descriptor, sockaddr_in& client);    // gives up after two seconds
    bool answer(const Descriptor& descriptor, const sockaddr_in& client);

    bool send_(const Descriptor& descriptor, const char* bytes, int count);    // true: the peer has them all
    // Some bytes of the stream: their count, 0 when the time is up or the socket was closed.
    int recv_(const Descriptor& descriptor, char* bytes, int most, const Deadline& deadline);

private:
    enum Type : std::int32_t { connect, piece, acknowledgement, lastPiece };
    struct Head {
        char tag[4];
        std::int32_t length;    // of the whole datagram
        std::uint32_t number;
        std::int32_t type;
    };
    struct Datagram {
        Head head;
        char payload[8192 - sizeof(Head)];
    };

    void startWith(const sockaddr_in& peer);
    void prepare(Type type, const char* payload, int count);
    bool deliver(const Descriptor& descriptor);    // sends what is prepared until it is acknowledged
    bool next(const Descriptor& descriptor, const Deadline& deadline, sockaddr_in& sender);
    int tries() const;
    bool acknowledged() const;
    void keep(const Descriptor& descriptor, const sockaddr_in& sender);

    const int& patience;
    sockaddr_in peer = {};                        // zeros in it stand for any host or any port
    std::uint32_t number = 0;                     // of the next datagram that wants an acknowledgement
    std::optional<std::uint32_t> lastReceived;    // the peer's number; none before its first datagram
    Datagram outgoing;
    Datagram incoming;
    char kept[sizeof Datagram::payload];
    std::string_view unread;    // what is left of the payload kept
};
