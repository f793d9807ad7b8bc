#pragma once

#include "CoreSckl.h"
#include "CoreUdpl.h"

#include <memory>
#include <vector>

// A socket between a client and a server. It carries messages over a stream or over acknowledged datagrams.
// It can also send and receive single datagrams. Only one thread at a time may use a socket, but any thread
// may close it. An error inside a message closes the socket, because the start of the next message is then
// unknown.
//
// A client calls open_(0), cnnct, msend and mrcve. A server calls open_, bind_, listn and accpt, and then
// mrcve and msend on the socket that accpt has returned.
class CoreSckt : public CoreSckl {
public:
    enum Kind {
        tcp,
        datagrams,
        pipe,     // not available on this platform: opens and binds, but can't listen or connect
        local,    // Unix socket between processes of one user
        broadcast
    };
    static constexpr const char* sCsocketpipeaddress = ".";
    static constexpr const char* sCsocketunixname = "/tmp/VorlanServer_";    // path prefix; the port follows
    static int trsla(const CoreAnsx& address);    // returns `local` for the address ".", else `tcp`

    explicit CoreSckt(int kind);

    // Time limits in milliseconds; 0: no limit, or for `unanswered` the system's default. Accepted sockets
    // inherit them from their listener.
    struct TimeLimits {
        int handshake = 5000;        // time to connect a stream; also the time to receive the peer's greeting
        int message = 0;             // time to wait for a message; the socket stays usable after a timeout
        int stalled = 10'000;        // time to flush a stream, or to receive the next 64 KiB of a message
        int unanswered = 25'000;     // time for the peer's machine to confirm TCP data; takes effect in open_
        int unacknowledged = 150;    // time for which a datagram is repeated every 30 ms; must be at least 30
    };
    TimeLimits limits;

    struct Peer {
        CoreAnsx address;    // dotted IPv4, empty for a local socket
        int port = 0;
        int user = -1;    // user id of a local peer
        bool isLocal() const { return user >= 0; }
    };
    const Peer& peer() const { return other; }    // the connection's other end, or the last datagram's sender

    bool open_(int port);    // creates the socket, which bind_ will bind to `port`; 0: to any free port
    // Binds the socket to its port. A TCP socket listens at `address`: "" for loopback, "0.0.0.0" for all
    // interfaces.
    bool bind_(const CoreAnsx& address = {});
    bool listn(int backlog);    // begins to listen; `backlog`: number of clients that may wait for accpt
    // Waits for a client, and returns a new socket that is connected to it. Returns null on failure. With
    // datagrams, also returns null if no client connects within two seconds.
    std::unique_ptr<CoreSckt> accpt();
    bool cnnct(int port, const CoreAnsx& address);    // connects to a server at a dotted address
    bool msend();                                     // sends the greeting from Deployment::settings()
    bool mrcve();    // receives the peer's greeting; closes the socket if the greeting is missing or wrong

    // Writes a frame into the send buffer: four bytes with the length, then the bytes. The buffer is sent
    // when it overflows, or by lflsh. A failure closes the socket.
    void send_(const char* bytes, int count, bool raw = false);    // `raw`: leaves out the length
    bool lflsh();                // sends the buffer's content; returns whether that succeeded
    void lsetb(int capacity);    // sets the size of the buffer, in bytes

    bool awaits();    // waits for a message; returns false after limits.message, or if the socket is closed
    // Returns whether `bytes` unread bytes of a stream have arrived. Waits for them up to `milliseconds`, or
    // up to twice as long if only a part arrives in that time. 0: doesn't wait.
    bool holds(int bytes, int milliseconds);
    int recve();    // reads and returns the next frame's length; 0 if the socket isn't open, -1 on failure
    // Reads `count` bytes, or a whole frame if `count` is 0. A frame that is longer than `capacity` closes
    // the socket. Returns the number of bytes read, 0 if the socket isn't open, or -1 on failure.
    int recve(char* bytes, int count, int capacity = 0);
    bool lrecv(char* bytes, int count);    // reads the next `count` bytes of a message

    // For single datagrams, which are neither framed nor acknowledged. This cnnct sends a datagram, and
    // returns the number of bytes sent, or -1. This accpt waits for a datagram, and returns false if none
    // arrives within limits.message. The received bytes, at most 1024, are valid until the next call.
    int cnnct(int port, const CoreAnsx& address, const char* bytes, int count);
    bool accpt(char** bytes, int& count);

private:
    // Received bytes; those from `start` to `end` are still unread.
    struct Arrived {
        std::vector<char> bytes;
        int start = 0;
        int end = 0;

        void makeRoom(int all);
        int take(char* to, int most);
    };

    bool acceptStream(const Descriptor& listener);
    bool acceptDatagrams(CoreUdpl& listening, const Descriptor& listener);
    bool meetUser();
    bool read(char* bytes, int count, int milliseconds);
    // Receives more bytes. Without a deadline, a stream waits for at most `systemLimit` milliseconds; 0: no
    // limit.
    bool refill(const Deadline& deadline, int systemLimit = 0);

    const int kind;
    int givenPort = 0;
    Peer other;
    std::unique_ptr<CoreUdpl> link;    // protocol for datagrams; null for streams
    std::vector<char> outgoing;
    int capacity = 0;    // bytes that `outgoing` collects before it is sent
    int pending = 0;     // bytes in `outgoing`
    Arrived arrived;
};
