#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <cstdint>
#include <set>
#include <vector>

// Machines that a server trusts: IPv4 addresses and networks ("192.0.2.0/24"), separated by blanks.
class PeerList {
public:
    explicit PeerList(const CoreAnsx& text = {});

    bool holds(const CoreAnsx& address) const;
    static bool isHere(const CoreAnsx& address);    // returns whether this machine has the address
    static bool isLoopback(const CoreAnsx& address);
    bool trusts(const CoreAnsx& address) const { return holds(address) || isHere(address); }

private:
    struct Network {
        uint32_t address;
        uint32_t mask;
    };
    std::vector<Network> networks;
};

// Admits the clients and servers that a server trusts. The log names the first 100 refused addresses.
class Doorkeeper {
public:
    PeerList peers;

    bool admits(const CoreAnsx& address);

private:
    CoreSmph lock;
    std::set<CoreAnsx> refused;
};
