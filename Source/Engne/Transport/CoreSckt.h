#pragma once

#include "CoreSckl.h"
#include "CoreUdpl.h"

#include <memory>
#include <vector>

// A socket between clients and servers, for framed messages over a stream or acknowledged datagrams, and for
// plain single datagrams. One thread uses a socket at a time; any thread may close it. An error inside a
// message closes the socket, as the start of the next message couldn't be found.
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

    // Time limits in milliseconds; 0: no limit. Accepted sockets inherit them from their listener.
    struct TimeLimits {
        int handshake = 5000;        // time to connect, and again to receive the peer's greeting
        int message = 0;             // wait for the next message; the socket stays usable after a timeout
        int stalled = 10'000;        // wait inside a message: for each flush, and for each 64 KiB read
        int unanswered = 25'000;     // wait for the peer's machine to confirm data (TCP); set before open_
        int unacknowledged = 150;    // time for which a datagram is sent again every 30 ms; at least 30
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
    // Waits for a client, and returns a new socket that is connected to it. Returns null if that fails, or
    // (datagrams only) if no client came within two seconds.
    std::unique_ptr<CoreSckt> accpt();
    bool cnnct(int port, const CoreAnsx& address);    // connects to a server at a dotted address
    bool msend();                                     // sends the greeting that both ends expect (Deployment)
    bool mrcve();    // receives the peer's greeting; closes the socket if the greeting is missing or wrong

    // Writes a frame into a buffer: a length of four bytes, then the bytes. The buffer is sent when it
    // overflows, or by lflsh. A failure closes the socket.
    void send_(const char* bytes, int count, bool raw = false);    // `raw`: without the length
    bool lflsh();                // sends what the buffer holds; returns whether that succeeded
    void lsetb(int capacity);    // sets the size of the buffer, in bytes

    bool awaits();    // waits until a message begins; false after limits.message, or if the socket is closed
    // Waits until `bytes` bytes of a stream can be read. Returns false after `milliseconds`, or up to twice
    // as late if some bytes came; 0: doesn't wait.
    bool holds(int bytes, int milliseconds);
    int recve();    // waits for a frame and returns its length; also 0 if closed, or -1 if no frame came
    // Reads exactly `count` bytes, or, if `count` is 0, a frame of at most `capacity` bytes; a longer frame
    // closes the socket. Returns the number of bytes read, 0 if the socket isn't open, or -1 if not all came.
    int recve(char* bytes, int count, int capacity = 0);
    bool lrecv(char* bytes, int count);    // reads the next `count` bytes of a message

    // Single datagrams, neither framed nor acknowledged. This cnnct sends a datagram, and returns the number
    // of bytes sent, or -1. This accpt waits for a datagram, and returns false if none came within
    // limits.message. The received bytes, at most 1024, are valid until the next call.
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
    // Receives more bytes. Without a deadline, `systemLimit` is the time limit in milliseconds.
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
