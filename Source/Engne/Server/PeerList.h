#pragma once

#include "CoreAnsx.h"

#include <cstdint>
#include <vector>

// Machines that a deployment trusts: IPv4 addresses and networks ("192.0.2.0/24"), separated by blanks.
class PeerList {
public:
    explicit PeerList(const CoreAnsx& text = {});

    bool holds(const CoreAnsx& address) const;
    static bool isHere(const CoreAnsx& address);    // does this machine have it now?
    bool trusts(const CoreAnsx& address) const { return holds(address) || isHere(address); }

private:
    struct Network {
        uint32_t address;
        uint32_t mask;
    };
    std::vector<Network> networks;
};
