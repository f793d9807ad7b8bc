#include "CoreSckt.h"

#include "Addresses.h"
#include "CoreXutl.h"
#include "Deployment.h"
#include "NoValue.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr int outgoingBytes = 1024;
constexpr int arrivedBytes = 32 * 1024;
constexpr int bytesPerTimeLimit = 64 * 1024;
constexpr int datagramBytes = 1024;

// These options send small messages at once, let a restarted server use its port again, and detect within
// half a minute that a peer's machine is gone. Accepted connections inherit them.
constexpr struct {
    int level, name, value;
} tcpOptions[] = {
    {IPPROTO_TCP, TCP_NODELAY, 1},   {SOL_SOCKET, SO_REUSEADDR, 1},   {SOL_SOCKET, SO_KEEPALIVE, 1},
    {IPPROTO_TCP, TCP_KEEPIDLE, 10}, {IPPROTO_TCP, TCP_KEEPINTVL, 5}, {IPPROTO_TCP, TCP_KEEPCNT, 3},
};

sockaddr_un localAddress(int port)
{
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    const CoreAnsx path = CoreAnsx(CoreSckt::sCsocketunixname) + CoreAnsx(port);
    path.str().copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
}

// Removes the socket file that an ended server left behind, but not that of a running server.
void clearPath(const sockaddr_un& address)
{
    const Descriptor probe(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (::connect(probe.number, generic(address), sizeof address) != 0 && errno != EAGAIN)
        ::unlink(address.sun_path);
}

int newSocket(int kind)
{
    switch (kind) {
    case CoreSckt::tcp:
        return ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, IPPROTO_TCP);
    case CoreSckt::datagrams:
    case CoreSckt::broadcast:
        return ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_UDP);
    case CoreSckt::local:
        return ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    default:
        return -1;
    }
}

}

int CoreSckt::trsla(const CoreAnsx& address)
{
    return address.Trim() == sCsocketpipeaddress ? local : tcp;
}

CoreSckt::CoreSckt(int kind) : kind(kind), outgoing(outgoingBytes), capacity(outgoingBytes)
{
    arrived.bytes.resize(arrivedBytes);
    if (kind == datagrams || kind == broadcast)
        link = std::make_unique<CoreUdpl>(limits.unacknowledged);
}

bool CoreSckt::open_(int port)
{
    close();
    givenPort = port;
    pending = 0;
    arrived.start = arrived.end = 0;
    if (kind == pipe)
        return true;

    take(newSocket(kind));
    const auto socket = held();
    if (!socket)
        return false;
    if (kind == tcp) {
        for (const auto& option : tcpOptions)
            ::setsockopt(socket->number, option.level, option.name, &option.value, sizeof option.value);
        ::setsockopt(socket->number, IPPROTO_TCP, TCP_USER_TIMEOUT, &limits.unanswered,
                     sizeof limits.unanswered);
    }
    if (kind == local)
        clearPath(localAddress(port));
    if (kind == broadcast && !setbc())
        close();
    return ready();
}

bool CoreSckt::bind_(const CoreAnsx& address)
{
    if (kind == pipe)
        return true;
    const auto socket = held();
    if (!socket)
        return false;
    if (kind == local) {
        const sockaddr_un path = localAddress(givenPort);
        ::fchmod(socket->number, S_IRUSR | S_IWUSR);    // bind creates the file with this mode
        struct stat made {};
        if (::bind(socket->number, generic(path), sizeof path) != 0 || ::stat(path.sun_path, &made) != 0)
            return false;
        socket->file = made.st_ino;
        return true;
    }

    const CoreAnsx name = address.Trim();
    const bool named = hasValue(name);
    const auto here = internetAddress(link ? "0.0.0.0" : named ? gethi(name) : "127.0.0.1", givenPort);
    return here && ::bind(socket->number, generic(*here), sizeof *here) == 0;
}

bool CoreSckt::listn(int backlog)
{
    if (link)
        return true;
    const auto socket = held();
    return socket && ::listen(socket->number, backlog) == 0;
}

std::unique_ptr<CoreSckt> CoreSckt::accpt()
{
    const auto socket = held();
    if (!socket)
        return nullptr;
    auto accepted = std::make_unique<CoreSckt>(link ? int{datagrams} : kind);
    accepted->limits = limits;
    const bool connected = link ? accepted->acceptDatagrams(*link, *socket) : accepted->acceptStream(*socket);
    return connected ? std::move(accepted) : nullptr;
}

bool CoreSckt::acceptStream(const Descriptor& listener)
{
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    const int number = ::accept4(listener.number, generic(address), &length, SOCK_CLOEXEC);
    if (number < 0) {
        if (errno == EMFILE || errno == ENFILE)
            CoreXutl::sleep(50);    // avoids a busy loop: accept4 fails at once until a descriptor is free
        return false;
    }
    take(number);
    if (kind == local)
        return meetUser();
    other = {dotted(address), ntohs(address.sin_port)};
    return true;
}

bool CoreSckt::acceptDatagrams(CoreUdpl& listening, const Descriptor& listener)
{
    sockaddr_in client;
    if (!listening.accpt(listener, client) || !open_(0) || !bind_())
        return false;
    other = {dotted(client), ntohs(client.sin_port)};
    return link->answer(*held(), client);
}

bool CoreSckt::cnnct(int port, const CoreAnsx& address)
{
    const auto socket = held();
    if (!socket)
        return false;
    if (kind == local) {
        const sockaddr_un path = localAddress(port);
        return socket->connects(generic(path), sizeof path, limits.handshake) && meetUser();
    }

    const auto server = internetAddress(address, port);
    if (!server)
        return false;
    other = {address, port};
    return link ? bind_() && link->cnnct(*socket, *server)
                : socket->connects(generic(*server), sizeof *server, limits.handshake);
}

// Closes the socket unless the peer's process belongs to the user of this process: any user could have
// created the socket file.
bool CoreSckt::meetUser()
{
    const auto socket = held();
    ucred credentials = {};
    socklen_t length = sizeof credentials;
    if (!socket || ::getsockopt(socket->number, SOL_SOCKET, SO_PEERCRED, &credentials, &length) != 0)
        return false;
    other = {{}, 0, static_cast<int>(credentials.uid)};
    if (credentials.uid != ::geteuid())
        close();
    return ready();
}

bool CoreSckt::msend()
{
    const CoreAnsx& greeting = Deployment::settings().handshake;
    send_(greeting.c_str(), greeting.Length() + 1, true);
    return lflsh();
}

bool CoreSckt::mrcve()
{
    const CoreAnsx& greeting = Deployment::settings().handshake;
    std::string heard(greeting.Length() + 1, ' ');
    if (read(heard.data(), static_cast<int>(heard.size()), limits.handshake) &&
        heard.c_str() == greeting.str())
        return true;
    close();
    return false;
}

void CoreSckt::send_(const char* bytes, int count, bool raw)
{
    if (!raw)
        send_(reinterpret_cast<const char*>(&count), sizeof count, true);
    while (count > 0) {
        if (pending == capacity && !lflsh())
            return;
        const int fitting = std::min(count, capacity - pending);
        std::memcpy(outgoing.data() + pending, bytes, fitting);
        pending += fitting;
        bytes += fitting;
        count -= fitting;
    }
}

bool CoreSckt::lflsh()
{
    const int count = std::exchange(pending, 0);
    const auto socket = held();
    if (!socket)
        return false;
    if (count == 0)
        return true;
    const bool sent = link ? link->send_(*socket, outgoing.data(), count)
                           : socket->sends(outgoing.data(), count, Deadline(limits.stalled));
    if (!sent)
        close();
    return sent;
}

void CoreSckt::lsetb(int newCapacity)
{
    const int allocated = static_cast<int>(outgoing.size());
    if (newCapacity < 1 || newCapacity == capacity)
        return;
    if (newCapacity > allocated || newCapacity < pending)
        lflsh();
    outgoing.resize(std::max(newCapacity, allocated));
    capacity = newCapacity;
}

bool CoreSckt::awaits()
{
    if (!ready())
        return false;
    return arrived.start < arrived.end || refill(Deadline(link ? limits.message : 0), limits.message);
}

bool CoreSckt::holds(int bytes, int milliseconds)
{
    const auto socket = held();
    if (!socket)
        return false;
    if (arrived.end - arrived.start < bytes)
        arrived.makeRoom(bytes);
    for (const Deadline deadline(milliseconds); arrived.end - arrived.start < bytes;) {
        if (milliseconds > 0 ? deadline.remaining() == 0 : !socket->readable())
            return false;
        socket->limitReads(milliseconds);
        const int room = static_cast<int>(arrived.bytes.size()) - arrived.end;
        const int count = socket->receives(arrived.bytes.data() + arrived.end, room, Deadline(0));
        if (count < 0) {
            close();
            return false;
        }
        arrived.end += count;
    }
    return true;
}

int CoreSckt::recve()
{
    if (!ready())
        return 0;
    int length = 0;
    if (!awaits() || !lrecv(reinterpret_cast<char*>(&length), sizeof length))
        return -1;
    if (length < 0) {
        close();
        return -1;
    }
    return length;
}

int CoreSckt::recve(char* bytes, int count, int capacity)
{
    if (!ready())
        return 0;
    if (count <= 0) {
        count = recve();
        if (count <= 0)
            return count;
        if (count > capacity) {
            close();
            return -1;
        }
    }
    return lrecv(bytes, count) ? count : -1;
}

bool CoreSckt::lrecv(char* bytes, int count)
{
    return read(bytes, count, limits.stalled);
}

bool CoreSckt::read(char* bytes, int count, int milliseconds)
{
    int done = arrived.take(bytes, count);
    while (done < count) {
        const int end = std::min(count, done + bytesPerTimeLimit);
        const Deadline deadline(milliseconds);
        while (done < end) {
            if (!refill(deadline)) {
                close();
                return false;
            }
            done += arrived.take(bytes + done, count - done);
        }
    }
    return true;
}

bool CoreSckt::refill(const Deadline& deadline, int systemLimit)
{
    const auto socket = held();
    if (!socket)
        return false;
    if (!deadline.comes())
        socket->limitReads(systemLimit);
    const int count = link ? link->recv_(*socket, arrived.bytes.data(), arrivedBytes, deadline)
                           : socket->receives(arrived.bytes.data(), arrivedBytes, deadline);
    if (count < 0)
        close();
    arrived.start = 0;
    arrived.end = std::max(count, 0);
    return count > 0;
}

void CoreSckt::Arrived::makeRoom(int all)    // makes room for `all` bytes, including the unread ones
{
    std::copy(bytes.begin() + start, bytes.begin() + end, bytes.begin());
    end -= std::exchange(start, 0);
    if (std::ssize(bytes) < all)
        bytes.resize(all);
}

int CoreSckt::Arrived::take(char* to, int most)
{
    const int count = std::min(most, end - start);
    std::memcpy(to, bytes.data() + start, count);
    start += count;
    return count;
}

int CoreSckt::cnnct(int port, const CoreAnsx& address, const char* bytes, int count)
{
    const auto socket = held();
    const auto receiver = internetAddress(address, port);
    if (!link || !socket || !receiver)
        return -1;
    return static_cast<int>(
        ::sendto(socket->number, bytes, count, MSG_NOSIGNAL, generic(*receiver), sizeof *receiver));
}

bool CoreSckt::accpt(char** bytes, int& count)
{
    count = 0;
    const auto socket = held();
    if (!link || !socket || !socket->waits(POLLIN, Deadline(limits.message)))
        return false;
    sockaddr_in sender = {};
    socklen_t length = sizeof sender;
    *bytes = arrived.bytes.data();
    count = std::max(0, static_cast<int>(::recvfrom(socket->number, *bytes, datagramBytes, MSG_DONTWAIT,
                                                    generic(sender), &length)));
    other = {dotted(sender), ntohs(sender.sin_port)};
    return count > 0;
}
