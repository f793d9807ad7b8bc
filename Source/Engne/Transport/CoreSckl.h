#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "Descriptor.h"

// Base class of sockets: owns the descriptor, which any thread may close.
class CoreSckl {
public:
    // Returns the dotted IPv4 address of a host, or an empty text if the name can't be resolved. For the name
    // "0", returns this machine's own address in the network, or the loopback address if there is none.
    static CoreAnsx gethi(const CoreAnsx& name);

    bool setbc();          // allows broadcasts, and other sockets on the same port
    void close();          // closes the socket; calls that wait on the socket return, and fail
    bool ready() const;    // returns whether the socket is open
    int port() const;      // returns the port that the socket is bound to, or 0

protected:
    CoreSckl() = default;
    ~CoreSckl() { close(); }

    void take(int number);                // takes ownership of a descriptor; -1 leaves the socket closed
    CoreSptr<Descriptor> held() const;    // returns a shared pointer to the descriptor; null when closed

private:
    mutable CoreSmph lock;
    CoreSptr<Descriptor> descriptor;
};
