#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "Descriptor.h"

// What sockets of every kind share: the descriptor, which any thread may close.
class CoreSckl {
public:
    // The IPv4 address of a host in dotted form, empty when there is none. "0" asks for this machine's own,
    // as others in its network reach it.
    static CoreAnsx gethi(const CoreAnsx& name);

    bool setbc();          // lets it broadcast, and share its port
    void close();          // from any thread: a call that waits on it returns and fails
    bool ready() const;    // neither closed nor failed
    int port() const;      // the port that it is bound to, 0 when there is none

protected:
    CoreSckl() = default;
    ~CoreSckl() { close(); }

    void take(int number);                // owns the descriptor from now on; -1 is none
    CoreSptr<Descriptor> held() const;    // for the time of a call; empty when closed

private:
    mutable CoreSmph lock;
    CoreSptr<Descriptor> descriptor;
};
