#pragma once

#include "CoreSckl.h"
#include "CoreUdpl.h"

#include <memory>
#include <vector>

// The one socket of the system. It carries framed messages over a stream or over datagrams that are
// acknowledged, and single datagrams as they are. One thread uses it at a time; any thread may close it.
// Whatever goes wrong inside a message closes it too: what follows could not be told from data.
//
// A client calls open_(0), cnnct, msend and mrcve; a server open_, bind_, listn and accpt, and on the socket
// it gets from there mrcve and msend.
class CoreSckt : public CoreSckl {
public:
    enum Kind {
        tcp,
        datagrams,
        pipe,     // not on this platform: it opens and binds, but never listens or connects
        local,    // between processes of one user
        broadcast
    };
    static constexpr const char* sCsocketpipeaddress = ".";
    static constexpr const char* sCsocketunixname = "/tmp/VorlanServer_";    // and the port
    static int trsla(const CoreAnsx& address);    // the kind for a server's address: local for ".", else tcp

    explicit CoreSckt(int kind);

    // In milliseconds, 0 for no limit. Accepted sockets take them over from their listener.
    struct TimeLimits {
        int handshake = 5000;       // to connect, and for the peer's greeting
        int message = 0;            // until the next message begins; the socket stays usable when it does not
        int stalled = 10'000;       // inside a message: for every flush, and for every 64 KiB that are read
        int unanswered = 25'000;    // by the peer's machine, for what is on its way there; set before open_
        int unacknowledged = 150;    // by the peer, for a datagram, sent every 30 ms; it needs a limit
    };
    TimeLimits limits;

    struct Peer {
        CoreAnsx address;    // dotted IPv4, empty for a local socket
        int port = 0;
        int user = -1;    // user id of a local peer
        bool isLocal() const { return user >= 0; }
    };
    const Peer& peer() const { return other; }    // of the connection, or of the last datagram

    bool open_(int port);
    bool bind_(const CoreAnsx& address = {});    // where TCP listens: "" is loopback, "0.0.0.0" everywhere
    bool listn(int backlog);
    std::unique_ptr<CoreSckt> accpt();    // waits; null when closed, and for a peer that is refused
    bool cnnct(int port, const CoreAnsx& address);
    bool msend();    // the deployment's greeting, out
    bool mrcve();    // and in: a peer with another greeting, or none, is cut off

    // Framed: a length of four bytes, then the bytes. They wait in a buffer until it is full and more come,
    // or until a flush. A failed send closes the socket.
    void send_(const char* bytes, int count, bool raw = false);    // raw: without the length
    bool lflsh();
    void lsetb(int capacity);

    bool awaits();    // until a message begins; false when the limit has passed or the socket is closed
    // A stream: have so many bytes come, or do they in time? They stay. With 0 milliseconds it never waits.
    bool holds(int bytes, int milliseconds);
    int recve();    // a message's first length; 0 when the socket is not ready, -1 when none came
    // Exactly count bytes. For a count of 0 as many as the peer announces; more than the capacity closes the
    // socket.
    int recve(char* bytes, int count, int capacity = 0);
    bool lrecv(char* bytes, int count);    // the next bytes inside a message

    // Single datagrams, neither framed nor acknowledged.
    int cnnct(int port, const CoreAnsx& address, const char* bytes, int count);    // bytes sent, or -1
    bool accpt(char** bytes, int& count);    // at most 1024 bytes, valid until the next call

private:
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
    bool refill(const Deadline& deadline, int systemLimit = 0);    // which holds when there is no deadline

    const int kind;
    int givenPort = 0;
    Peer other;
    std::unique_ptr<CoreUdpl> link;    // of the datagram kinds
    std::vector<char> outgoing;
    int capacity = 0;    // of it, before it is flushed
    int pending = 0;
    Arrived arrived;
};
