#include "CoreUdpl.h"

#include "Addresses.h"

#include <algorithm>
#include <cstring>
#include <poll.h>

namespace {

constexpr char tag[] = {'V', 'R', 'S', 'V'};
constexpr int acknowledgementMilliseconds = 30;
constexpr int connectionMilliseconds = 2000;

bool put(const Descriptor& descriptor, const void* datagram, int length, const sockaddr_in& receiver)
{
    return ::sendto(descriptor.number, datagram, length, MSG_NOSIGNAL, generic(receiver), sizeof receiver) ==
           length;
}

bool matches(const sockaddr_in& expected, const sockaddr_in& sender)
{
    const in_addr_t host = expected.sin_addr.s_addr;
    return (host == 0 || host == sender.sin_addr.s_addr) &&
           (expected.sin_port == 0 || expected.sin_port == sender.sin_port);
}

}

bool CoreUdpl::cnnct(const Descriptor& descriptor, const sockaddr_in& listener)
{
    sockaddr_in anyPort = listener;
    anyPort.sin_port = 0;
    startWith(anyPort);
    prepare(connect, nullptr, 0);

    for (int attempt = 0; attempt < tries(); ++attempt) {
        if (!put(descriptor, &outgoing, outgoing.head.length, listener))
            return false;
        Deadline wait(acknowledgementMilliseconds);
        sockaddr_in sender;
        while (next(descriptor, wait, sender)) {
            if (incoming.head.type == connect) {    // the server's `connect` also acknowledges the client's
                peer = sender;
                keep(descriptor, sender);
                ++number;
                return true;
            }
            if (acknowledged()) {
                attempt = tries();
                wait = Deadline(connectionMilliseconds);
            }
        }
    }
    return false;
}

bool CoreUdpl::accpt(const Descriptor& descriptor, sockaddr_in& client)
{
    startWith({});
    const Deadline wait(connectionMilliseconds);
    while (next(descriptor, wait, client))
        if (incoming.head.type == connect) {
            keep(descriptor, client);
            return true;
        }
    return false;
}

bool CoreUdpl::answer(const Descriptor& descriptor, const sockaddr_in& client)
{
    startWith(client);
    prepare(connect, nullptr, 0);
    return deliver(descriptor);
}

bool CoreUdpl::send_(const Descriptor& descriptor, const char* bytes, int count)
{
    constexpr int most = sizeof outgoing.payload;
    for (; count > most; bytes += most, count -= most) {
        prepare(data, bytes, most);
        if (!deliver(descriptor))
            return false;
    }
    prepare(lastData, bytes, count);
    return deliver(descriptor);
}

int CoreUdpl::recv_(const Descriptor& descriptor, char* bytes, int most, const Deadline& deadline)
{
    sockaddr_in sender;
    while (unread.empty()) {
        if (!next(descriptor, deadline, sender))
            return 0;
        if (incoming.head.type != acknowledgement)
            keep(descriptor, sender);
    }
    const auto count = unread.copy(bytes, most);
    unread.remove_prefix(count);
    return static_cast<int>(count);
}

void CoreUdpl::startWith(const sockaddr_in& newPeer)
{
    peer = newPeer;
    lastReceived.reset();
    unread = {};
}

void CoreUdpl::prepare(Type type, const char* payload, int count)
{
    std::copy_n(tag, sizeof tag, outgoing.head.tag);
    outgoing.head.length = static_cast<int>(sizeof(Head)) + count;
    outgoing.head.number = number;
    outgoing.head.type = type;
    std::copy_n(payload, count, outgoing.payload);
}

bool CoreUdpl::deliver(const Descriptor& descriptor)
{
    for (int attempt = 0; attempt < tries(); ++attempt) {
        if (!put(descriptor, &outgoing, outgoing.head.length, peer))
            return false;
        const Deadline wait(acknowledgementMilliseconds);
        sockaddr_in sender;
        while (next(descriptor, wait, sender)) {
            if (acknowledged()) {
                ++number;
                return true;
            }
            if (incoming.head.type != acknowledgement)
                keep(descriptor, sender);
        }
    }
    return false;
}

// Waits for the next complete datagram of the peer, and drops everything else.
bool CoreUdpl::next(const Descriptor& descriptor, const Deadline& deadline, sockaddr_in& sender)
{
    while (const int events = descriptor.waits(POLLIN, deadline)) {
        if (events & POLLHUP)    // the socket was closed
            return false;
        socklen_t senderLength = sizeof sender;
        const ssize_t length = ::recvfrom(descriptor.number, &incoming, sizeof incoming,
                                          MSG_DONTWAIT | MSG_TRUNC, generic(sender), &senderLength);
        if (length >= ssize_t{sizeof(Head)} && length <= ssize_t{sizeof incoming} &&
            incoming.head.length == length && std::equal(tag, std::end(tag), incoming.head.tag) &&
            matches(peer, sender))
            return true;
    }
    return false;
}

int CoreUdpl::tries() const
{
    return patience / acknowledgementMilliseconds;
}

bool CoreUdpl::acknowledged() const
{
    return incoming.head.type == acknowledgement && incoming.head.number == number;
}

// Adds the received datagram to the stream, and acknowledges it. A repeated datagram is only acknowledged
// again. A datagram that arrives while the last one is still unread is dropped: the peer will repeat it.
void CoreUdpl::keep(const Descriptor& descriptor, const sockaddr_in& sender)
{
    const Head& head = incoming.head;
    const auto step = lastReceived ? static_cast<std::int32_t>(head.number - *lastReceived) : 1;
    if (step > 1 || (step == 1 && !unread.empty()))
        return;
    if (step == 1) {
        lastReceived = head.number;
        unread = {kept, head.length - sizeof head};
        std::copy_n(incoming.payload, unread.size(), kept);
    }
    Head answer = head;
    answer.length = sizeof answer;
    answer.type = acknowledgement;
    put(descriptor, &answer, sizeof answer, sender);
}
